/*
 * Serves a UPnP media renderer over HTTP and answers the searches that lead senders to it. A call
 * passes from the server to `Transport.answer`, which checks it against `actions`, runs it and
 * wraps the results in an envelope; whatever is thrown on the way becomes a SOAP fault.
 * SetAVTransportURI only stores an address, and Play puts it on the screen. The transport state
 * isn't stored but derived from the screen's status at each question.
 */
import { once } from "node:events";
import { createServer, type IncomingMessage } from "node:http";
import type { AddressInfo } from "node:net";
import { text } from "node:stream/consumers";
import { childrenOf, localName, readXml, type XmlElement } from "../../../src/shared/xml/read_xml.ts";
import { escaped } from "../../pages/markup.ts";
import { isOwnAddress } from "../own_machine.ts";
import type { Screen, Showing } from "../screen/screen.ts";
import {
  actions,
  deviceDescription,
  deviceKind,
  type ServiceName,
  serviceDescription,
  services,
} from "./descriptions.ts";
import { answerSearches } from "./search_answers.ts";

type Values = Readonly<Record<string, string>>;

/** Numbers that the protocol gives to refusals. */
const faults = {
  401: "Invalid Action",
  402: "Invalid Args",
  701: "Transition not available",
  710: "Seek mode not supported",
  711: "Illegal seek target",
} as const;

/**
 * Thrown anywhere in a call to end it; the code and its text reach the sender in the fault.
 */
class Refusal extends Error {
  readonly code: keyof typeof faults;

  constructor(code: keyof typeof faults) {
    super(faults[code]);
    this.code = code;
  }
}

/**
 * Gives entries such as "http-get:*:video/mp4:*", joined by commas, as the answer to
 * GetProtocolInfo.
 */
const sink = [
  "video/mp4",
  "video/webm",
  "application/vnd.apple.mpegurl",
  "application/x-mpegURL",
  "application/dash+xml",
]
  .map((type) => `http-get:*:${type}:*`)
  .join(",");
const longestRequest = 256 * 1024;

/** A DLNA renderer whose player is the screen. */
export async function startDlnaRenderer(screen: Screen, id: string): Promise<() => Promise<void>> {
  // Cuts the first 32 characters into the form of a UUID, 8-4-4-4-12, and drops the rest. A
  // shorter id doesn't match and stays as it is.
  const uniqueName = `uuid:${id.replace(/^(.{8})(.{4})(.{4})(.{4})(.{12}).*$/, "$1-$2-$3-$4-$5")}`;
  const player = new Transport(screen);

  // Null stands for an address that doesn't exist (404); a refused call throws instead.
  const answer = async (request: IncomingMessage): Promise<string | null> => {
    const [, part = "", rest] = (request.url ?? "").split("/");
    if (part === "description.xml") return deviceDescription(screen.name, uniqueName);
    // Finds the service with or without ".xml" and the check on `part` below tells the two apart.
    // The cast hides that nothing may be found.
    const service = Object.keys(services).find((name) => part === name || part === `${name}.xml`) as ServiceName;
    if (!service) return null;
    if (part !== service) return serviceDescription(service);
    if (rest !== "control" || request.method !== "POST") return null;
    if (Number(request.headers["content-length"] ?? 0) > longestRequest) throw new Refusal(402);
    return player.answer(service, await text(request));
  };
  const server = createServer(async (request, response) => {
    if (!isOwnAddress(request.socket.remoteAddress)) return void response.destroy();
    const headers = { "content-type": 'text/xml; charset="utf-8"' };
    try {
      const content = await answer(request);
      if (content === null) response.writeHead(404).end();
      else response.writeHead(200, headers).end(content);
    } catch (error) {
      // Other errors, such as a body that isn't readable XML, are reported as invalid arguments.
      const { code, message } = error instanceof Refusal ? error : new Refusal(402);
      response
        .writeHead(500, headers)
        .end(
          envelope(
            `<s:Fault><faultcode>s:Client</faultcode><faultstring>UPnPError</faultstring><detail><UPnPError xmlns="urn:schemas-upnp-org:control-1-0"><errorCode>${code}</errorCode><errorDescription>${message}</errorDescription></UPnPError></detail></s:Fault>`,
          ),
        );
    }
  });
  server.listen(0);
  await once(server, "listening");
  const { port } = server.address() as AddressInfo;
  const conceal = answerSearches({
    uniqueName,
    kinds: [deviceKind, ...Object.values(services)],
    describedAt: (address) => `http://${address}:${port}/description.xml`,
  });
  // Connections kept alive would hold back the server's "close" event, so they are closed as well.
  return async () => {
    conceal();
    player.stop();
    server.close();
    server.closeAllConnections();
    await once(server, "close");
  };
}

/**
 * One instance serves all senders: the address, its metadata and the film are shared, so one
 * sender can pause what another started.
 */
class Transport {
  readonly #screen: Screen;
  #url = "";
  #metadata = "";
  #showing: Showing | null = null;

  constructor(screen: Screen) {
    this.#screen = screen;
  }

  /** Takes a call and answers its envelope. */
  answer(service: ServiceName, request: string): string {
    // The first element inside the body is the call; any others are ignored.
    const [call] = childrenOf(readXml(request), "Body").flatMap(({ children }) => children);
    const name = localName(call?.name ?? "");
    if (!call || !Object.hasOwn(actions[service], name)) throw new Refusal(401);
    const values = Object.fromEntries(call.children.map((child) => [localName(child.name), child.text]));
    // Only missing arguments are refused, extra ones are ignored. After this check the `!` on
    // values in `#run` hold.
    if (actions[service][name]!.takes.some((argument) => values[argument] === undefined)) throw new Refusal(402);
    // The names and their order come from `#run`. Nothing compares them with `answers` in the
    // table, so both have to be kept in step.
    const results = Object.entries(this.#run(name, values));
    const content = results.map(([result, value]) => `<${result}>${escaped(value)}</${result}>`).join("");
    return envelope(`<u:${name}Response xmlns:u="${services[service]}">${content}</u:${name}Response>`);
  }

  stop(): void {
    this.#showing?.close();
    this.#showing = null;
  }

  #run(name: string, values: Values): Values {
    const { volume } = this.#screen;
    switch (name) {
      case "SetAVTransportURI":
        this.stop();
        this.#url = values.CurrentURI!;
        this.#metadata = values.CurrentURIMetaData!;
        return {};
      case "Play":
        // Resumes a paused film, or begins one when none runs, also after an end or a failure.
        // While a film plays or loads, Play succeeds without doing anything.
        if (this.#showing && this.#state() === "PAUSED_PLAYBACK") this.#showing.play();
        else if (this.#state() === "STOPPED" || this.#state() === "NO_MEDIA_PRESENT") this.#begin();
        return {};
      case "Pause":
        if (this.#state() !== "PLAYING") throw new Refusal(701);
        this.#showing!.pause();
        return {};
      case "Stop":
        this.stop();
        return {};
      case "Seek":
        return this.#seek(values);
      case "GetTransportInfo":
        // A failed film is told as STOPPED, so only the status beside it shows the error.
        return {
          CurrentTransportState: this.#state(),
          CurrentTransportStatus: this.#showing?.status.playback === "failed" ? "ERROR_OCCURRED" : "OK",
          CurrentSpeed: "1",
        };
      case "GetPositionInfo":
        return this.#position();
      case "GetMediaInfo":
        return {
          NrTracks: this.#url ? "1" : "0",
          MediaDuration: clock(this.#showing?.status.durationMs ?? 0),
          CurrentURI: this.#url,
          CurrentURIMetaData: this.#metadata,
          PlayMedium: this.#url ? "NETWORK" : "NONE",
        };
      case "GetVolume":
        // Rounding hides binary fractions: 0.29 * 100 is 28.999999999999996 and is told as 29.
        return { CurrentVolume: String(Math.round(volume.level * 100)) };
      case "SetVolume":
        // Brings 0 to 100 down to 0 to 1: 150 is held at 1, and text that isn't a number counts as
        // 0.
        this.#screen.setVolume({ level: Math.min(100, Math.max(0, Number(values.DesiredVolume) || 0)) / 100 });
        return {};
      case "GetMute":
        return { CurrentMute: volume.muted ? "1" : "0" };
      case "SetMute":
        this.#screen.setVolume({ muted: /^(1|true|yes)$/i.test(values.DesiredMute!) });
        return {};
      default:
        // Only GetProtocolInfo gets here, as `answer` has refused unknown names. An action added
        // to the table without a case of its own would get this reply too.
        return { Source: "", Sink: sink };
    }
  }

  #begin(): void {
    // Also refuses Play before any address was set.
    if (!/^https?:/i.test(this.#url)) throw new Refusal(701);
    const { title, mimeType, subtitle } = readMetadata(this.#metadata);
    // The type that the metadata names comes first, then the ending ".m3u8", with or without a
    // query, and last MP4. The film's own subtitles are shown only when the metadata names no
    // separate file.
    this.#showing = this.#screen.show(
      {
        url: this.#url,
        mimeType: mimeType || (/\.m3u8(\?|$)/i.test(this.#url) ? "application/vnd.apple.mpegurl" : "video/mp4"),
        title,
        line: "",
        positionMs: 0,
        subtitle: subtitle === null ? null : { url: subtitle, mimeType: "text/srt", language: "und" },
        showsOwnSubtitles: subtitle === null,
        readsAs: "device",
      },
      {
        onStatus: () => {},
        // The address stays, so the state becomes STOPPED and Play can begin the film again.
        onReplaced: () => {
          this.#showing = null;
        },
      },
    );
  }

  /** Like most renderers it seeks only in what already plays. */
  #seek({ Unit: unit, Target: target = "" }: Values): Values {
    if (unit !== "REL_TIME" && unit !== "ABS_TIME") throw new Refusal(710);
    // "0:01:30.5" gives 90.5 seconds and so 90500 milliseconds. A target of another form leaves
    // the parts undefined and the place NaN.
    const [, hours, minutes, seconds] = /^(\d+):(\d\d):(\d\d(?:\.\d+)?)$/.exec(target) ?? [];
    const place = (Number(hours) * 3600 + Number(minutes) * 60 + Number(seconds)) * 1000;
    const { durationMs = null } = this.#showing?.status ?? {};
    if (durationMs === null) throw new Refusal(701);
    // Written as a negation so that NaN is refused too; `place > durationMs` would let it through.
    if (!(place <= durationMs)) throw new Refusal(711);
    this.#showing!.seek(place);
    return {};
  }

  #state(): string {
    switch (this.#showing?.status.playback) {
      case undefined:
        return this.#url ? "STOPPED" : "NO_MEDIA_PRESENT";
      case "loading":
      case "buffering":
        return "TRANSITIONING";
      case "playing":
        return "PLAYING";
      case "paused":
        return "PAUSED_PLAYBACK";
      // Covers films that ended or failed.
      default:
        return "STOPPED";
    }
  }

  #position(): Values {
    const { positionMs = 0, durationMs = 0 } = this.#showing?.status ?? {};
    const position = clock(positionMs);
    // The default above replaces only undefined, so a duration of null, not known yet, still needs
    // the `??`.
    return {
      Track: this.#url ? "1" : "0",
      TrackDuration: clock(durationMs ?? 0),
      TrackMetaData: this.#metadata,
      TrackURI: this.#url,
      RelTime: position,
      AbsTime: position,
      RelCount: "2147483647",
      AbsCount: "2147483647",
    };
  }
}

/** What the sender says of a film is XML again. */
function readMetadata(metadata: string): { title: string; mimeType: string; subtitle: string | null } {
  try {
    const [item] = readXml(metadata).children;
    const textOf = (name: string) => (item && childrenOf(item, name)[0]?.text) ?? "";
    const resources = item ? childrenOf(item, "res") : [];
    // The type is the third field of "http-get:*:video/mp4:*".
    const typeOf = ({ attributes }: XmlElement) => attributes.protocolInfo?.split(":")[2] ?? "";
    // A subtitle is one more resource of the item, known by its type; the film's own type is read
    // from the first resource.
    const subtitle = resources.find((resource) => typeOf(resource) === "text/srt")?.text ?? null;
    return { title: textOf("title"), mimeType: resources[0] ? typeOf(resources[0]) : "", subtitle };
  } catch {
    // Metadata that can't be read doesn't stop the film: it plays without a title, and its type is
    // judged by the address.
    return { title: "", mimeType: "", subtitle: null };
  }
}

/**
 * 3725000 gives 3725 seconds and so "1:02:05", the form that `#seek` reads. Fractions of a second
 * are dropped.
 */
function clock(milliseconds: number): string {
  const seconds = Math.floor(milliseconds / 1000);
  const digits = (value: number) => String(value).padStart(2, "0");
  return `${Math.floor(seconds / 3600)}:${digits(Math.floor(seconds / 60) % 60)}:${digits(seconds % 60)}`;
}

/**
 * `body` goes in as it is, so values are escaped before they get here.
 */
function envelope(body: string): string {
  return `<?xml version="1.0"?><s:Envelope xmlns:s="http://schemas.xmlsoap.org/soap/envelope/" s:encodingStyle="http://schemas.xmlsoap.org/soap/encoding/"><s:Body>${body}</s:Body></s:Envelope>`;
}
