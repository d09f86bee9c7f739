import { once } from "node:events";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { effect } from "@preact/signals";
import { type RunningServices, startServices } from "../../app/testing/running_services.ts";
import { readOptions } from "../../content_engine/options/option_resolver.ts";
import { ScriptedEngine } from "../../content_engine/testing/scripted_engine.ts";
import { find } from "../../services/registry.ts";
import { channelNames } from "../../shared/channel_names.ts";
import type { AddedSubtitle } from "../../shared/channels/native_player.ts";
import type { ItemBox } from "../../shared/messages/index.ts";
import type { NativePlayerLaunch, NativePlayerReport } from "../../shared/native_player.ts";
import { openPlayerPage, type PlayerPageArguments } from "../page/open_player_page.ts";
import { PlayerPageController } from "../page/player_page_controller.ts";
import type { PlayerPageViews } from "../page_views.ts";

const mp4Start = Buffer.from("\0\0\0\x18ftypisom\0\0\0\0isommp42");

const noViews: PlayerPageViews = {
  overlay: null,
  controlsFor: () => {
    throw new Error("No player on the page was expected");
  },
  showEpisodes: async () => {},
  chooseTorrentFile: async () => null,
  closeTopmost: () => false,
};

let titles = 0;

/**
 * As the engine tells them: paths of the site, or magnet links. What is remembered of an option belongs to its provider:
 * each title has another one.
 */
export function offered(links: readonly string[]): object[] {
  return links.map((urlOpt) => {
    const torrent = urlOpt.startsWith("magnet:") ? { url: urlOpt, sourceType: "torrent" } : {};
    return { urlOpt, label: urlOpt, provId: String(titles), ...torrent };
  });
}

interface ScriptedTitleOptions {
  /** Of the engine script, which otherwise finds a new address for an option each time. */
  readonly methods?: ConstructorParameters<typeof ScriptedEngine>[0];
  readonly views?: Partial<PlayerPageViews>;
}

/**
 * The player page without its views: its full-screen player does nothing but note what it is told. Every film under
 * /good/ can be had, all others answer 404.
 */
export async function createScriptedTitle({ methods = {}, views }: ScriptedTitleOptions = {}) {
  titles++;
  const site = createServer(({ url }, response) => {
    if (url!.startsWith("/good/")) response.writeHead(200, { "Content-Type": "video/mp4" }).end(mp4Start);
    else response.writeHead(404).end();
  });
  site.listen(0, "127.0.0.1");
  await once(site, "listening");
  const origin = `http://127.0.0.1:${(site.address() as AddressInfo).port}`;

  let resolved = 0;
  const held = new Map<string, PromiseWithResolvers<void>>();
  const lost = new Set<string>();
  const engine = new ScriptedEngine({
    getIfoMediasExtractors: async ({ infoMedia: { urlOpt } }: { infoMedia: { urlOpt: string } }) => {
      await held.get(urlOpt)?.promise;
      return lost.has(urlOpt) ? [] : [{ urlOpt, url: `${origin}${urlOpt}?${++resolved}` }];
    },
    ...methods,
  });
  const services: RunningServices = await startServices({ handlers: engine.handlers });
  const launches: NativePlayerLaunch[] = [];
  const calls: string[] = [];
  const addedSubtitles: AddedSubtitle[] = [];
  const note = (name: string) => (args: unknown) => {
    const uri = (args as { readonly uri?: string } | null)?.uri;
    calls.push(uri ? `${name} ${uri.replace(origin, "")}` : name);
  };
  const launch = (name: string) => (request: NativePlayerLaunch) => {
    launches.push(request);
    note(name)(request);
  };
  const player = services.device.platform.addPageChannel(channelNames.nativePlayer, {
    open: launch("open"),
    load: launch("load"),
    renew: (args: unknown) => {
      note("renew")(args);
      return "applied";
    },
    minimize: async () => {
      note("minimize")(null);
      await report({ type: "mini", showing: true });
      return true;
    },
    close: async () => {
      note("close")(null);
      await report({ type: "closed", positionMs: 0, durationMs: 0 });
    },
    addSubtitle: (subtitle: AddedSubtitle) => void addedSubtitles.push(subtitle),
    ...Object.fromEntries(["showApp", "resume", "retry", "pause", "playFrom"].map((name) => [name, note(name)])),
    ...Object.fromEntries(["message", "status", "episodeSteps", "torrentStats"].map((name) => [name, () => {}])),
  } as never);
  const report = (event: NativePlayerReport) => player.call("event", event);

  const navigator = find("navigator");
  void navigator.toNamed("/mainlayout");
  const controllers = new Map<string, PlayerPageController>();
  const stopFollowing = effect(() => {
    const pages = navigator.pages.value;
    for (const [key, controller] of controllers) {
      if (pages.some((page) => page.key === key)) continue;
      controllers.delete(key);
      controller.dispose();
    }
    for (const { key, name, arguments: args } of pages) {
      if (name !== "/playervideo" || controllers.has(key)) continue;
      const isFront = { peek: () => navigator.pages.peek().at(-1)?.key === key };
      const page = { key, arguments: args, parameters: {}, isFront, close: () => navigator.close(key) };
      queueMicrotask(() => {
        controllers.set(key, new PlayerPageController(page as never, () => ({ ...noViews, ...views })));
      });
    }
  });

  return {
    addedSubtitles,
    calls,
    engine,
    launches,
    origin,
    report,
    services,
    /** The engine doesn't find this option's address before the answered function is called. */
    hold(path: string): () => void {
      const gate = Promise.withResolvers<void>();
      held.set(path, gate);
      return gate.resolve;
    },
    /** The engine finds no address for this option before the answered function is called. */
    lose(path: string): () => void {
      lost.add(path);
      return () => lost.delete(path);
    },
    /** The one whose page is open. */
    get controller(): PlayerPageController | undefined {
      return [...controllers.values()][0];
    },
    /** Opens the page with these ways to play the title, as in `offered`; ends when it is closed. */
    play(item: ItemBox | null, links: readonly string[], more: Partial<PlayerPageArguments> = {}): Promise<unknown> {
      const options = find("mediaOptionsController");
      options.setNowPlaying(item);
      options.setOptions(readOptions(offered(links)));
      return openPlayerPage({ indexSelectedPlayOpt: 0, ...more });
    },
    async close(): Promise<void> {
      navigator.closeUntil(({ name }) => name === "/mainlayout");
      stopFollowing();
      await services.close();
      site.close();
    },
  };
}
