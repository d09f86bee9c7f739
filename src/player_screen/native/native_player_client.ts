/*
 * Sends requests to the native player over one platform channel and passes the events that come
 * back to a set of listeners. Each exported function gets its channel from `channel()`, which also
 * installs the event handler, so the first call of any kind starts the hearing. Requests whose
 * outcome matters return a promise that can fail. Status, episode steps, torrent figures and the
 * mini layout are sent without waiting, and their failures are dropped.
 */
import { type RenewApply, renewApplyOf } from "../../content_engine/sources/source_renewal.ts";
import { platform } from "../../platform/index.ts";
import { channelNames } from "../../shared/channel_names.ts";
import type { AddedSubtitle, KeepClearRect } from "../../shared/channels/native_player.ts";
import { isJsonObject } from "../../shared/json/ordered_json.ts";
import type { NativePlayerStatus, NativeTorrentStats } from "../../shared/native_player.ts";
import { launchRequestToMap, type NativePlayerLaunchRequest } from "./launch_request.ts";
import { decodeNativePlayerEvent, type NativePlayerEvent } from "./native_player_event.ts";

/**
 * Being a set, it holds a function that is registered twice only once, and a single stop removes
 * it. It isn't tied to a platform, so listeners stay when the platform changes.
 */
const listeners = new Set<(event: NativePlayerEvent) => void>();
/**
 * The platform whose channel is being heard, with the function that ends that hearing.
 */
let hearing: { platform: ReturnType<typeof platform>; stop: () => void } | null = null;

/** Hears everything that the native player tells, until the answered function is called. */
export function listenToNativePlayer(listener: (event: NativePlayerEvent) => void): () => void {
  // Called for its side effect: without it, someone who listens before any request is sent would
  // hear nothing.
  channel();
  listeners.add(listener);
  return () => listeners.delete(listener);
}

export async function openNativePlayer(request: NativePlayerLaunchRequest): Promise<void> {
  await channel().invoke("open", launchRequestToMap(request));
}

/** Another medium for a player that shows. A refusal asks for `openNativePlayer`. */
export async function loadNativePlayer(request: NativePlayerLaunchRequest): Promise<void> {
  await channel().invoke("load", launchRequestToMap(request));
}

/** Always followed by the event "closed". */
export async function closeNativePlayer(): Promise<void> {
  await channel().invoke("close");
}

export async function retryNativePlayer(): Promise<void> {
  await channel().invoke("retry");
}

export async function showAppOverNativePlayer(): Promise<void> {
  await channel().invoke("showApp");
}

export async function resumeNativePlayer(): Promise<void> {
  await channel().invoke("resume");
}

/** Ends when its place has been told. */
export async function pauseNativePlayer(): Promise<void> {
  await channel().invoke("pause");
}

export async function playNativeFrom(positionMs: number): Promise<void> {
  await channel().invoke("playFrom", { positionMs });
}

/** True only when the mini window shows. */
export async function minimizeNativePlayer(): Promise<boolean> {
  try {
    // A null or any other answer counts as no mini window, and so does a call that fails.
    return (await channel().invoke("minimize")) === true;
  } catch {
    return false;
  }
}

export async function showNativeMessage(text: string): Promise<void> {
  await channel().invoke("message", { text });
}

export function sendNativeStatus(
  phase: NativePlayerStatus["phase"],
  message: string | null = null,
  detail: string | null = null,
): void {
  ignoreAnswer(channel().invoke("status", { phase, message, detail }));
}

export function sendEpisodeSteps(hasPrevious: boolean, hasNext: boolean): void {
  ignoreAnswer(channel().invoke("episodeSteps", { hasPrevious, hasNext }));
}

export function sendTorrentStats(stats: NativeTorrentStats): void {
  ignoreAnswer(channel().invoke("torrentStats", stats));
}

export async function addNativeSubtitle(subtitle: AddedSubtitle): Promise<void> {
  await channel().invoke("addSubtitle", subtitle);
}

export function sendMiniLayout(keepClear: readonly KeepClearRect[]): void {
  ignoreAnswer(channel().invoke("miniLayout", { keepClear, bottomInset: null }));
}

export async function renewNativeSource(uri: string, headers: ReadonlyMap<string, string>): Promise<RenewApply> {
  // The map of headers becomes a plain object for the channel. A call that fails is not turned
  // into "failed" here: it rejects, and the caller has to handle both.
  return renewApplyOf(await channel().invoke("renew", { uri, headers: Object.fromEntries(headers) }));
}

function channel() {
  const current = platform();
  const channel = current.channel(channelNames.nativePlayer);
  // Installed once for each platform, so an event isn't published twice however often `channel()`
  // runs. When the platform is another object, the old handler is stopped before the new one takes
  // over.
  if (hearing?.platform !== current) {
    hearing?.stop();
    hearing = { platform: current, stop: channel.handle({ event: publish }) };
  }
  return channel;
}

function publish(map: unknown): null {
  // Something that is no object is ignored, but an error thrown by the decoder isn't caught, so it
  // goes back to the sender as a failed call.
  const event = isJsonObject(map) ? decodeNativePlayerEvent(map) : null;
  // Goes through a copy: a listener added during the round first hears the next event, and one
  // removed during it still hears this one.
  if (event) for (const listener of [...listeners]) listener(event);
  return null;
}

/** Nobody waits for these, and nothing depends on them. */
function ignoreAnswer(answer: Promise<void>): void {
  // Without the `catch`, a refusal would surface as an unhandled rejection.
  void answer.catch(() => {});
}
