/*
 * Holds the UPnP names and the action table of a media renderer, and writes its XML descriptions
 * from them. `deviceDescription` derives each service's addresses from its key in `services`;
 * `serviceDescription` turns that service's part of `actions` into a list of actions and a table
 * of variables. The renderer checks incoming calls against the same table, so a change to it
 * alters both what is described and what is accepted.
 */
import { escaped } from "../../pages/markup.ts";

export const deviceKind = "urn:schemas-upnp-org:device:MediaRenderer:1";
/**
 * The keys become parts of addresses and service ids, while the values name the services in
 * searches and reply envelopes.
 */
export const services = {
  AVTransport: "urn:schemas-upnp-org:service:AVTransport:1",
  RenderingControl: "urn:schemas-upnp-org:service:RenderingControl:1",
  ConnectionManager: "urn:schemas-upnp-org:service:ConnectionManager:1",
} as const;
export type ServiceName = keyof typeof services;

/** What each action takes and answers. */
export const actions: Readonly<
  Record<ServiceName, Readonly<Record<string, { takes: readonly string[]; answers: readonly string[] }>>>
> = {
  AVTransport: {
    SetAVTransportURI: { takes: ["InstanceID", "CurrentURI", "CurrentURIMetaData"], answers: [] },
    Play: { takes: ["InstanceID", "Speed"], answers: [] },
    Pause: { takes: ["InstanceID"], answers: [] },
    Stop: { takes: ["InstanceID"], answers: [] },
    Seek: { takes: ["InstanceID", "Unit", "Target"], answers: [] },
    GetTransportInfo: {
      takes: ["InstanceID"],
      answers: ["CurrentTransportState", "CurrentTransportStatus", "CurrentSpeed"],
    },
    GetPositionInfo: {
      takes: ["InstanceID"],
      answers: ["Track", "TrackDuration", "TrackMetaData", "TrackURI", "RelTime", "AbsTime", "RelCount", "AbsCount"],
    },
    GetMediaInfo: {
      takes: ["InstanceID"],
      answers: ["NrTracks", "MediaDuration", "CurrentURI", "CurrentURIMetaData", "PlayMedium"],
    },
  },
  RenderingControl: {
    GetVolume: { takes: ["InstanceID", "Channel"], answers: ["CurrentVolume"] },
    SetVolume: { takes: ["InstanceID", "Channel", "DesiredVolume"], answers: [] },
    GetMute: { takes: ["InstanceID", "Channel"], answers: ["CurrentMute"] },
    SetMute: { takes: ["InstanceID", "Channel", "DesiredMute"], answers: [] },
  },
  ConnectionManager: {
    GetProtocolInfo: { takes: [], answers: ["Source", "Sink"] },
  },
};

/**
 * The name is free text and gets escaped; `uniqueName` goes in as it is and must hold no XML
 * signs.
 */
export function deviceDescription(name: string, uniqueName: string): string {
  // AVTransport gets "/AVTransport.xml" and "/AVTransport/control", the paths that the renderer's
  // server takes apart again.
  const list = Object.entries(services).map(
    ([service, kind]) =>
      `<service><serviceType>${kind}</serviceType><serviceId>urn:upnp-org:serviceId:${service}</serviceId><SCPDURL>/${service}.xml</SCPDURL><controlURL>/${service}/control</controlURL><eventSubURL>/${service}/events</eventSubURL></service>`,
  );
  return `<?xml version="1.0"?>
<root xmlns="urn:schemas-upnp-org:device-1-0"><specVersion><major>1</major><minor>0</minor></specVersion><device><deviceType>${deviceKind}</deviceType><friendlyName>${escaped(name)}</friendlyName><manufacturer>Sample</manufacturer><modelName>Sample renderer</modelName><UDN>${uniqueName}</UDN><serviceList>${list.join("")}</serviceList></device></root>`;
}

export function serviceDescription(service: ServiceName): string {
  const entries = Object.entries(actions[service]);
  // Each argument refers to a state variable of its own name, which the table below has to
  // declare.
  const argument = (name: string, direction: string) =>
    `<argument><name>${name}</name><direction>${direction}</direction><relatedStateVariable>${name}</relatedStateVariable></argument>`;
  // Inputs come before outputs: GetVolume lists InstanceID and Channel as "in", then CurrentVolume
  // as "out".
  const list = entries.map(
    ([name, { takes, answers }]) =>
      `<action><name>${name}</name><argumentList>${takes.map((each) => argument(each, "in")).join("")}${answers.map((each) => argument(each, "out")).join("")}</argumentList></action>`,
  );
  // Arguments recur across actions but a variable is declared once, hence the set: the twelve
  // names in RenderingControl's actions become six variables.
  const variables = new Set(entries.flatMap(([, { takes, answers }]) => [...takes, ...answers]));
  const table = [...variables].map(
    (name) => `<stateVariable sendEvents="no"><name>${name}</name><dataType>string</dataType></stateVariable>`,
  );
  return `<?xml version="1.0"?>
<scpd xmlns="urn:schemas-upnp-org:service-1-0"><specVersion><major>1</major><minor>0</minor></specVersion><actionList>${list.join("")}</actionList><serviceStateTable>${table.join("")}</serviceStateTable></scpd>`;
}
