import type { HttpClient } from "../../platform/index.ts";
import { CastFailure } from "../models/cast_failure.ts";
import type { CastMediaRequest } from "../models/cast_media_request.ts";
import type { DlnaRenderer, DlnaService } from "./renderer_description.ts";
import { escapeXml, type SoapArguments, soapCall } from "./soap_call.ts";
import { readTransportTime, transportTime } from "./transport_time.ts";
import { elementsOf, textOfFirst } from "./xml_answer.ts";

/** Times in milliseconds; 0 when the renderer doesn't know. */
export interface TransportReport {
  /** In upper case; null when it isn't told. */
  readonly state: string | null;
  readonly position: number;
  readonly duration: number;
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
    await this.#transport("SetAVTransportURI", [
      ["CurrentURI", url],
      ["CurrentURIMetaData", describeMedia(request, url)],
    ]);
  }

  async play(): Promise<void> {
    await this.#transport("Play", [["Speed", "1"]]);
  }

  async pause(): Promise<void> {
    await this.#transport("Pause");
  }

  async stop(): Promise<void> {
    await this.#transport("Stop");
  }

  async seek(position: number): Promise<void> {
    await this.#transport("Seek", [
      ["Unit", "REL_TIME"],
      ["Target", transportTime(position)],
    ]);
  }

  /** 0 to 1. */
  async setVolume(volume: number): Promise<void> {
    const { renderingControl } = this.#renderer;
    if (!renderingControl) {
      throw new CastFailure("commandFailed", "The DLNA renderer has no RenderingControl service.");
    }
    await this.#call(renderingControl, "SetVolume", [
      ["Channel", "Master"],
      ["DesiredVolume", String(Math.round(volume * 100))],
    ]);
  }

  async report(): Promise<TransportReport> {
    const [transport, position] = await Promise.all([
      this.#transport("GetTransportInfo"),
      this.#transport("GetPositionInfo"),
    ]);
    return {
      state: textOfFirst(elementsOf(transport), "CurrentTransportState")?.toUpperCase() ?? null,
      position: readTransportTime(textOfFirst(elementsOf(position), "RelTime")),
      duration: readTransportTime(textOfFirst(elementsOf(position), "TrackDuration")),
    };
  }

  #transport(action: string, args: SoapArguments = []) {
    return this.#call(this.#renderer.avTransport, action, args);
  }

  #call(service: DlnaService, action: string, args: SoapArguments) {
    return soapCall(this.#http, service, action, [["InstanceID", "0"], ...args]);
  }
}

/** Itself XML, which is then sent as a text. */
function describeMedia({ mediaId, title, mimeType }: CastMediaRequest, url: string): string {
  return [
    '<DIDL-Lite xmlns="urn:schemas-upnp-org:metadata-1-0/DIDL-Lite/"',
    ' xmlns:dc="http://purl.org/dc/elements/1.1/" xmlns:upnp="urn:schemas-upnp-org:metadata-1-0/upnp/">',
    `<item id="${escapeXml(mediaId)}" parentID="0" restricted="1">`,
    `<dc:title>${escapeXml(title)}</dc:title>`,
    "<upnp:class>object.item.videoItem</upnp:class>",
    `<res protocolInfo="http-get:*:${escapeXml(mimeType)}:*">${escapeXml(url)}</res>`,
    "</item></DIDL-Lite>",
  ].join("");
}
