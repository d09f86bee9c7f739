import { escapeUTF8 } from "entities/escape";
import type { HttpClient } from "../../platform/index.ts";
import type { XmlElement } from "../../shared/xml/read_xml.ts";
import type { CastDevice } from "../models/cast_device.ts";
import { type CastMediaRequest, defaultSubtitleTrack } from "../models/cast_media_request.ts";
import { castFailure } from "../models/read_failure.ts";
import type { DlnaRenderer, DlnaService } from "./renderer_description.ts";
import { type SoapArguments, soapCall, upnpErrorOf, upnpErrors } from "./soap_call.ts";
import { readTransportTime, transportTime } from "./transport_time.ts";
import { elementsOf, textOfFirst } from "./xml_answer.ts";

/** Times in milliseconds; 0 when the renderer doesn't know. */
export interface TransportReport {
  /** In upper case; null when it isn't told. */
  readonly state: string | null;
  readonly position: number;
  readonly duration: number;
  /** 0 to 1; null when it isn't told. */
  readonly volume: number | null;
}

/** A renderer that is busy with what it was told before is asked again. */
const attempts = 10;
const betweenAttemptsMs = 300;
/** Some answer only once they have opened the film. */
const openingMs = 24_000;

/** Another device has no say in what this machine asks itself. */
export function keptAway(http: HttpClient): HttpClient {
  return {
    copy: () => keptAway(http.copy()),
    request: (request) => http.request({ ...request, notThisMachine: true }),
  };
}

/** To a device as the search has found it, whenever that was; null for one of another kind. */
export function linkTo({ extra }: CastDevice, http: HttpClient): RendererLink | null {
  const { renderer, isHere } = extra as { renderer?: DlnaRenderer; isHere?: boolean };
  return renderer ? new RendererLink(isHere ? http : keptAway(http), renderer) : null;
}

/** What one renderer can be told and asked. */
export class RendererLink {
  readonly #http: HttpClient;
  readonly #renderer: DlnaRenderer;

  constructor(http: HttpClient, renderer: DlnaRenderer) {
    this.#http = http;
    this.#renderer = renderer;
  }

  async setMedia(request: CastMediaRequest, url: string): Promise<void> {
    const args: SoapArguments = [
      ["CurrentURI", url],
      ["CurrentURIMetaData", describeMedia(request, url)],
    ];
    await this.#transport("SetAVTransportURI", args, openingMs);
  }

  async play(): Promise<void> {
    for (let attempt = 1; ; attempt++) {
      try {
        await this.#transport("Play", [["Speed", "1"]], openingMs);
        return;
      } catch (error) {
        if (attempt === attempts || upnpErrorOf(error) !== upnpErrors.notNow) throw error;
        await wait();
      }
    }
  }

  async pause(): Promise<void> {
    await this.#transport("Pause");
  }

  async stop(): Promise<void> {
    await this.#transport("Stop");
  }

  /** Ends when the renderer says that it has stopped, or takes long to. */
  async stopFully(): Promise<void> {
    await this.stop();
    for (let attempt = 0; attempt < attempts; attempt++) {
      const state = stateIn(await this.#transport("GetTransportInfo"));
      if (state === "STOPPED" || state === "NO_MEDIA_PRESENT") return;
      await wait();
    }
  }

  async seek(position: number): Promise<void> {
    const seekBy = (unit: string) =>
      this.#transport("Seek", [
        ["Unit", unit],
        ["Target", transportTime(position)],
      ]);
    await seekBy("REL_TIME").catch((error) => {
      if (upnpErrorOf(error) !== upnpErrors.unknownSeekUnit) throw error;
      return seekBy("ABS_TIME");
    });
  }

  /** 0 to 1. */
  async setVolume(volume: number): Promise<void> {
    const { renderingControl } = this.#renderer;
    if (!renderingControl) {
      throw castFailure("commandFailed", "The DLNA renderer has no RenderingControl service.");
    }
    await this.#call(renderingControl, "SetVolume", [
      ["Channel", "Master"],
      ["DesiredVolume", String(Math.round(volume * 100))],
    ]);
  }

  async report(): Promise<TransportReport> {
    const [transport, position, volume] = await Promise.all([
      this.#transport("GetTransportInfo"),
      this.#transport("GetPositionInfo"),
      this.#volume(),
    ]);
    return {
      state: stateIn(transport),
      position: readTransportTime(textOfFirst(elementsOf(position), "RelTime")),
      duration: readTransportTime(textOfFirst(elementsOf(position), "TrackDuration")),
      volume,
    };
  }

  /** Of what it was given last, by whomever. */
  async mediaAddress(): Promise<string | null> {
    return textOfFirst(elementsOf(await this.#transport("GetMediaInfo")), "CurrentURI");
  }

  async #volume(): Promise<number | null> {
    const { renderingControl } = this.#renderer;
    if (!renderingControl) return null;
    try {
      const answer = await this.#call(renderingControl, "GetVolume", [["Channel", "Master"]]);
      const percent = Number.parseInt(textOfFirst(elementsOf(answer), "CurrentVolume") ?? "", 10);
      return Number.isNaN(percent) ? null : Math.min(100, Math.max(0, percent)) / 100;
    } catch {
      // The film can be steered all the same
      return null;
    }
  }

  #transport(action: string, args: SoapArguments = [], timeoutMs?: number) {
    return this.#call(this.#renderer.avTransport, action, args, timeoutMs);
  }

  #call(service: DlnaService, action: string, args: SoapArguments, timeoutMs?: number) {
    return soapCall(this.#http, service, action, [["InstanceID", "0"], ...args], timeoutMs);
  }
}

function stateIn(answer: XmlElement): string | null {
  return textOfFirst(elementsOf(answer), "CurrentTransportState")?.toUpperCase() ?? null;
}

function wait(): Promise<void> {
  return new Promise((waited) => setTimeout(waited, betweenAttemptsMs));
}

/** Itself XML, which is then sent as a text. */
function describeMedia({ mediaId, title, mimeType, subtitles }: CastMediaRequest, url: string): string {
  const subtitle = defaultSubtitleTrack(subtitles);
  return [
    '<DIDL-Lite xmlns="urn:schemas-upnp-org:metadata-1-0/DIDL-Lite/"',
    ' xmlns:dc="http://purl.org/dc/elements/1.1/" xmlns:upnp="urn:schemas-upnp-org:metadata-1-0/upnp/"',
    subtitle ? ' xmlns:sec="http://www.sec.co.kr/">' : ">",
    `<item id="${escapeUTF8(mediaId)}" parentID="0" restricted="1">`,
    `<dc:title>${escapeUTF8(title)}</dc:title>`,
    "<upnp:class>object.item.videoItem</upnp:class>",
    `<res protocolInfo="http-get:*:${escapeUTF8(mimeType)}:*">${escapeUTF8(url)}</res>`,
    subtitle && describeSubtitle(escapeUTF8(subtitle.url)),
    "</item></DIDL-Lite>",
  ].join("");
}

/** In both ways that renderers look for. */
function describeSubtitle(address: string): string {
  return [
    `<res protocolInfo="http-get:*:text/srt:*">${address}</res>`,
    `<sec:CaptionInfoEx sec:type="srt">${address}</sec:CaptionInfoEx>`,
  ].join("");
}
