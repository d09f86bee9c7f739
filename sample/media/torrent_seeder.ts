/** `speed`: how many bytes a second all peers get together from now on; -1: as many as they take. */
export type SeederRequest = { folder: string } | { speed: number };
/** `torrent` is the torrent file in Base64, `peer` the address of whoever has the files. */
export type SeederAnswer = { folder: string; torrent: string; magnet: string; peer: string };
/** What all peers got so far. */
export type SpeedAnswer = { sentBytes: number };

/* Neither library declares its types: this is what is used of them. */
type Tracker = {
  http: { address(): { port: number } };
  on(event: "warning" | "error", listener: (problem: Error) => void): void;
  listen(port: number, address: string, done: () => void): void;
};
type Offered = { torrentFile: Uint8Array; magnetURI: string };
type Client = {
  torrentPort: number;
  on(event: "error", listener: (problem: Error) => void): void;
  on(event: "upload", listener: (bytes: number) => void): void;
  throttleUpload(speed: number): void;
  seed(folder: string, about: { announce: string[] }, done: (torrent: Offered) => void): void;
};
const libraries = { tracker: "bittorrent-tracker", client: "webtorrent" };
const { Server }: { Server: new (options: object) => Tracker } = await import(libraries.tracker);
const { default: WebTorrent }: { default: new (options: object) => Client } = await import(libraries.client);

/* Offers the folders that its parent names to others on this machine: a tracker and a peer, on loopback only. */

process.on("disconnect", () => process.exit());

const loopback = "127.0.0.1";
const tracker = new Server({ udp: false, ws: false, stats: false });
tracker.on("warning", () => {}); // a peer that asks wrongly is its own problem
await new Promise<void>((listening) => tracker.listen(0, loopback, listening));
const announce = [`http://${loopback}:${tracker.http.address().port}/announce`];
const client = new WebTorrent({
  dht: false,
  lsd: false,
  utp: false,
  natUpnp: false,
  natPmp: false,
  torrentPort: { port: 0, host: loopback }, // handed on to listen() as it is
});
let sentBytes = 0;
client.on("upload", (bytes) => {
  sentBytes += bytes;
});
process.on("message", (request: SeederRequest) => {
  if ("speed" in request) {
    client.throttleUpload(request.speed);
    process.send?.({ sentBytes } satisfies SpeedAnswer);
    return;
  }
  const { folder } = request;
  client.seed(folder, { announce }, ({ torrentFile, magnetURI }) => {
    const torrent = Buffer.from(torrentFile).toString("base64");
    const peer = `${loopback}:${client.torrentPort}`;
    const answer: SeederAnswer = { folder, torrent, magnet: magnetURI, peer };
    process.send?.(answer);
  });
});
