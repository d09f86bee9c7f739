/*
 * Plays a renderer for tests with a UDP socket that answers searches and an HTTP server that
 * serves the description and takes SOAP commands. A search answer leads to the description, whose
 * control paths lead back to the same server. There the action is looked up in a table of effects,
 * which change the state object that the test also holds, reads and sets. The given manners decide
 * where the renderer departs from plain behaviour.
 */
import { createSocket } from "node:dgram";
import { once } from "node:events";
import { createServer, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { readXml } from "../../../shared/xml/read_xml.ts";
import { elementsOf } from "../xml_answer.ts";

export interface RendererManners {
  readonly name: string;
  /** "refused": an error; "forgotten": a yes, and then it begins at the beginning. */
  readonly seekBeforePlay: "works" | "refused" | "forgotten";
  /** Whether it tells how long the film is. */
  readonly tellsDuration: boolean;
  /**
   * Put into the answer as it is, so it must already be valid XML text.
   */
  readonly sink: string;
  /** It tells the place of the film before for that long. */
  readonly lagMs?: number;
  /** What it does with another film before it was stopped; default: it plays that one. */
  readonly unlessStopped?: "refuses" | "goesOn";
  /** Default: it plays whatever it accepts. */
  readonly canPlay?: boolean;
}

interface RendererCall {
  readonly action: string;
  readonly args: Readonly<Record<string, string>>;
  readonly body: string;
}

export interface FakeRenderer {
  /**
   * Questions that begin with Get are left out, except GetProtocolInfo; refused and unknown
   * actions are recorded too.
   */
  readonly calls: RendererCall[];
  /** Searches by sender, as they came. */
  readonly searches: Map<string, string[]>;
  /** The transport's state as it tells it; a test may set it. */
  state: string;
  /** Seconds. */
  position: number;
  /** Percent. */
  volume: number;
  /** How many further questions about its state stay without an answer. */
  silences: number;
  /** Actions that it answers with that status. */
  readonly refusals: Map<string, number>;
  /** How many milliseconds it takes over an action. */
  readonly delays: Map<string, number>;
  close(): Promise<void>;
}

const group = "239.255.255.250";

/** A television on real sockets: found by a search, described in odd but allowed XML, and obeying what it is told. */
export async function startFakeRenderer(manners: RendererManners): Promise<FakeRenderer> {
  // Sharing the port lets this run beside other programs that listen for searches on the same
  // machine.
  const sockets = createSocket({ type: "udp4", reuseAddr: true });
  const server = createServer(async (request, response) => {
    let body = "";
    for await (const part of request) body += part;
    if (request.method === "GET") {
      response.setHeader("Content-Type", "text/xml").end(description(manners.name));
    } else if (request.url === "/av/control" || request.url === "/manager" || request.url === "/av/volume") {
      // A header ending in "#Play" and a quote gives Play. Without a match the action is empty and
      // has no effect in the table, which ends in a 401.
      const action = /#(\w+)"$/.exec(String(request.headers.soapaction))?.[1] ?? "";
      // The delay comes before everything else, so a slow action is recorded and takes effect only
      // when its time is over.
      setTimeout(() => answer(action, body, response), fake.delays.get(action) ?? 0);
    } else response.writeHead(404).end();
  });
  const fake: FakeRenderer = {
    calls: [],
    searches: new Map(),
    state: "NO_MEDIA_PRESENT",
    position: 0,
    volume: 20,
    silences: 0,
    refusals: new Map(),
    delays: new Map(),
    async close() {
      sockets.close();
      // Closing the server waits for open connections, so those kept alive are ended first.
      server.closeAllConnections();
      await new Promise((closed) => server.close(closed));
    },
  };

  let address = "";
  const former = { position: 0, until: 0 };
  // With a lag of 500 ms and the old film at 90 seconds, 90 is told for half a second although the
  // position is already 0. A seek in that time shows only afterwards.
  const toldPosition = () => (Date.now() < former.until ? former.position : fake.position);

  const effects: Record<string, (args: Record<string, string>) => string | number> = {
    GetProtocolInfo: () => `<Source/><Sink>${manners.sink}</Sink>`,
    SetAVTransportURI({ CurrentURI = "" }) {
      address = CurrentURI;
      const isBusy = fake.state === "PLAYING" || fake.state === "PAUSED_PLAYBACK";
      if (isBusy && manners.unlessStopped === "refuses") fake.state = "TRANSITIONING";
      // A busy renderer with either manner says yes and keeps its film. With "refuses" it is now
      // in transition, so Play fails until a Stop; with "goesOn" the old film simply continues.
      // The new address is told in both cases.
      if (isBusy && manners.unlessStopped) return "";
      Object.assign(former, { position: fake.position, until: Date.now() + (manners.lagMs ?? 0) });
      Object.assign(fake, { state: "STOPPED", position: 0 });
      return "";
    },
    Play() {
      if (fake.state === "TRANSITIONING") return 701;
      // A renderer that can't play still says yes, and only its unchanged state shows it.
      if (manners.canPlay !== false) fake.state = "PLAYING";
      return "";
    },
    Pause() {
      fake.state = "PAUSED_PLAYBACK";
      return "";
    },
    Stop() {
      fake.state = "STOPPED";
      return "";
    },
    SetVolume({ DesiredVolume }) {
      fake.volume = Number(DesiredVolume);
      return "";
    },
    GetVolume: () => `<CurrentVolume>${fake.volume}</CurrentVolume>`,
    GetMediaInfo: () => `<CurrentURI>${address.replaceAll("&", "&amp;")}</CurrentURI>`,
    Seek({ Target = "" }) {
      // Only the stopped state counts as before playing. "refused" gives a plain HTTP 500 without
      // a UPnP code, "forgotten" a success that leaves the position alone.
      if (fake.state === "STOPPED" && manners.seekBeforePlay !== "works") {
        return manners.seekBeforePlay === "refused" ? 500 : "";
      }
      // "01:02:05" becomes 1, then 62, then 3725 seconds.
      fake.position = Target.split(":").reduce((total, part) => total * 60 + Number(part), 0);
      return "";
    },
    GetTransportInfo: () => `<CurrentTransportState>${fake.state}</CurrentTransportState>`,
    // The slice leaves out the first digit of the hours, so 3725 seconds read "1:02:05".
    GetPositionInfo: () =>
      `<TrackDuration>${manners.tellsDuration ? "1:00:00.000" : "NOT_IMPLEMENTED"}</TrackDuration>` +
      `<RelTime>${new Date(toldPosition() * 1000).toISOString().slice(12, 19)}</RelTime>`,
  };

  function answer(action: string, body: string, response: ServerResponse): void {
    const asked = /^Get(?!ProtocolInfo)/.test(action);
    if (asked && fake.silences > 0) {
      // Only this question lowers the count, so others asked in the same round stay unanswered
      // without using up a further silence.
      if (action === "GetTransportInfo") fake.silences--;
      response.destroy();
      return;
    }
    // The prefix must be "u", as the envelope of the SOAP calls writes it.
    const element = elementsOf(readXml(body)).find(({ name }) => name === `u:${action}`);
    const args = Object.fromEntries(element?.children.map(({ name, text }) => [name, text]) ?? []);
    if (!asked) fake.calls.push({ action, args, body });
    // A refusal set by the test comes first and keeps the effect from running. An empty string
    // from an effect is still a success, because only a missing result falls through to 401.
    const result = fake.refusals.get(action) ?? effects[action]?.(args) ?? 401;
    // Numbers above 600 are UPnP codes and travel inside an HTTP 500: 701 arrives as status 500
    // with that code in the body. Smaller ones are the HTTP status itself.
    const isUpnpError = typeof result === "number" && result > 600;
    const content =
      typeof result === "number"
        ? `<E:Fault><detail>${isUpnpError ? `<m:errorCode>${result}</m:errorCode>` : ""}</detail></E:Fault>`
        : `<m:${action}Response>${result}</m:${action}Response>`;
    const status = typeof result === "number" ? result : 200;
    response.writeHead(isUpnpError ? 500 : status, { "Content-Type": 'text/xml; charset="utf-8"' });
    response.end(`<E:Envelope xmlns:E="e" xmlns:m="m"><E:Body>${content}</E:Body></E:Envelope>`);
  }

  // Port 0 lets the system pick a free one, which is known only once the server listens.
  server.listen(0);
  await once(server, "listening");
  const { port } = server.address() as AddressInfo;
  sockets.on("message", (bytes, sender) => {
    const key = `${sender.address}:${sender.port}`;
    const text = bytes.toString();
    fake.searches.set(key, [...(fake.searches.get(key) ?? []), text]);
    // Every search has been recorded by now, but only one for this device type gets an answer.
    if (!text.includes("device:MediaRenderer:1")) return;
    // The spaces around the name and value, and the bare line feeds below, make the reader trim
    // and split leniently. The sender's own address serves as host, which works because both run
    // on one machine.
    const location = `Location :  http://${sender.address}:${port}/some/where/description.xml`;
    sockets.send(`HTTP/1.1 200 OK\nST: x\n${location}\n\n`, sender.port, sender.address);
  });
  sockets.bind(1900);
  await once(sockets, "listening");
  // Joining the group on an unbound socket would bind it to a random port, so this comes after the
  // bind.
  sockets.addMembership(group);
  return fake;
}

/** The renderer stands inside another device, its names have prefixes, and its addresses are relative ones. */
function description(name: string): string {
  // The blanks around the path have to be trimmed by the reader.
  const service = (kind: string, path: string) =>
    `<d:service><d:serviceType>urn:schemas-upnp-org:service:${kind}:1</d:serviceType><d:controlURL> ${path} </d:controlURL></d:service>`;
  // The text starts with a byte order mark. Seen from /some/where/description.xml, "../../manager"
  // leads to /manager, which the server knows.
  return `\ufeff<?xml version="1.0"?>
    <d:root xmlns:d="urn:schemas-upnp-org:device-1-0"><d:device>
      <d:deviceType>urn:schemas-upnp-org:device:Basic:1</d:deviceType><d:UDN>uuid:outer</d:UDN>
      <d:deviceList><d:device>
        <d:deviceType>urn:schemas-upnp-org:device:MediaRenderer:1</d:deviceType>
        <d:friendlyName> ${name} &amp; Co </d:friendlyName><d:UDN>uuid:${name}</d:UDN><d:modelName>One</d:modelName>
        <d:serviceList>
          ${service("AVTransport", "/av/control")}${service("ConnectionManager", "../../manager")}
          ${service("RenderingControl", "/av/volume")}
        </d:serviceList>
      </d:device></d:deviceList>
    </d:device></d:root>`;
}
