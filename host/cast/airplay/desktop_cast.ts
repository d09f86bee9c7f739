/*
 * Ties the page's cast commands to one list of receivers and one sender, and sends what these
 * report back as events. A command is found by name in a table, run with its parsed arguments, and
 * answered on the connection that asked. Events go to the connection that last took over by
 * sending a command. When that one ends, discovery stops but the sender goes on, so a new page can
 * take over the running film with airplayInitialize.
 */
import { jsonMapOrEmpty } from "../../../src/shared/json/json_in_text.ts";
import { isJsonObject, type JsonObject, jsonText } from "../../../src/shared/json/ordered_json.ts";
import { integerOr, textOr } from "../../../src/shared/json/value_or_default.ts";
import type { CoreConnection, CoreHandlers } from "../../core/core.ts";
import { CastRefused, refusalOf } from "../cast_refusal.ts";
import type { ProducedVideos } from "../video_producer/video_producer.ts";
import { AirPlayReceivers, usualPort } from "./airplay_receivers.ts";
import { AirPlaySender } from "./airplay_sender.ts";
import { probeReceiver } from "./compatibility_probe.ts";

interface DesktopCast {
  readonly handlers: Pick<CoreHandlers, "DesktopCastCommand">;
  close(): Promise<void>;
}

interface DesktopCastOptions {
  readonly videos: ProducedVideos;
  /** Keeps what is streamed at this address, until the answered function is called. */
  holdStream(url: string): () => void;
  log(line: string): void;
}

type Command = (args: JsonObject) => unknown;

const protocol = "airPlay";

/** The core's sender to AirPlay receivers. */
export function createDesktopCast({ videos, holdStream, log }: DesktopCastOptions): DesktopCast {
  let page: CoreConnection | null = null;
  // Without a page the event is dropped. airplayInitialize makes up for this by telling the
  // receivers and the session anew.
  const tell = (event: JsonObject) => page?.send("DesktopCastEvent", { eventJson: jsonText(event) });
  const receivers = new AirPlayReceivers({
    onUpsert: (device) => tell({ kind: "deviceUpsert", device }),
    onRemoved: (id) => tell({ kind: "deviceRemoved", id, protocol }),
    log,
  });
  const sender = new AirPlaySender({
    videos,
    holdStream,
    onReport: (report) => tell({ kind: "session", protocol, ...report }),
    log,
  });

  const commands: Readonly<Record<string, Command>> = {
    airplayInitialize() {
      receivers.tellAgain();
      sender.adopt();
    },
    airplayDiscover: () => receivers.start(),
    airplayStopDiscovery: () => receivers.stop(),
    // Answered at once, before the receiver is reached: "ok" only means that the attempt began,
    // and the outcome follows as a session event.
    airplayConnect: (args) =>
      sender.connect(readTarget(args), integerOr(args.generationId, 0), args.isReconnect === true),
    // Without a producerPort it stays null, and the receiver reads the url itself. The answer
    // waits until the receiver took the film or refused it.
    airplayLoad: (args) =>
      sender.load({
        url: textOr(args.url, ""),
        producerPort: integerOr(args.producerPort, null),
        positionMs: integerOr(args.positionMs, 0),
        durationMs: integerOr(args.durationMs, null),
        volume: volumeIn(args),
      }),
    airplayPlay: () => sender.setRate(1),
    airplayPause: () => sender.setRate(0),
    airplaySeek: (args) => sender.seek(integerOr(args.positionMs, 0)),
    airplaySetVolume: (args) => sender.setVolume(volumeIn(args)),
    airplayStopCasting: () => sender.stop(),
    airplayDisconnect: () => sender.leave(),
    // The one command here whose result is an object for the page; it becomes the payload of the
    // response.
    airplayProbe: (args) =>
      probeReceiver(
        {
          ...readTarget(args),
          name: textOr(args.name, ""),
          model: textOr(args.model, ""),
          features: textOr(args.features, ""),
          producerPort: integerOr(args.producerPort, 0),
        },
        { videos, known: sender.known },
      ),
  };

  return {
    handlers: {
      async DesktopCastCommand({ requestId, generationId, command, argsJson }, connection) {
        // Switched before the command runs, so that events it causes already reach the new page.
        // The listener is added only on a switch, not with each command.
        if (page !== connection) {
          page = connection;
          connection.signal.addEventListener("abort", () => {
            // The end of an earlier connection must not cut off the page that has taken over
            // since.
            if (page !== connection) return;
            page = null;
            receivers.stop();
          });
        }
        const answer = { requestId, tag: generationId, ok: true, errorCode: "", message: "", payloadJson: "{}" };
        try {
          // Looks at the table's own names only; "constructor" would otherwise be found on its
          // prototype.
          if (!Object.hasOwn(commands, command)) throw new CastRefused("unavailable", "This command is not known.");
          // The await takes plain results and promises alike, so that a throw and a rejection both
          // end in the catch below.
          const result = await commands[command]!(jsonMapOrEmpty(argsJson));
          connection.send("DesktopCastResponse", {
            ...answer,
            payloadJson: isJsonObject(result) ? jsonText(result) : "{}",
          });
        } catch (error) {
          const { errorCode = "unknown", message = "", retryable } = refusalOf(error);
          const payloadJson = jsonText({ retryable });
          connection.send("DesktopCastResponse", { ...answer, ok: false, errorCode, message, payloadJson });
        }
      },
    },
    async close() {
      receivers.stop();
      // Waited for, so that the film is ended at the receiver before the host goes on closing.
      await sender.stop();
    },
  };
}

function readTarget(args: JsonObject) {
  return {
    id: textOr(args.id, ""),
    address: textOr(args.address, ""),
    port: integerOr(args.port, usualPort),
  };
}

function volumeIn({ volume }: JsonObject): number {
  // 1.4 becomes 1 and -0.2 becomes 0. A missing volume, or one that isn't a number, counts as
  // full.
  return typeof volume === "number" ? Math.min(1, Math.max(0, volume)) : 1;
}
