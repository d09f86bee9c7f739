/*
 * Plays films in the browser page that is the receiver's screen. Commands come over a WebSocket
 * and go to `handlers`; `tell` sends back how the film goes, on media events and twice a second.
 * The number in `film` ties both directions together: commands for another film are dropped, and
 * work that was waiting stops when the number has changed. The body's `state` is "film" or "rest",
 * and regular reports are made only in the first.
 */
import type shakaPlayer from "shaka-player";
import type { Film, FilmStatus, FromScreen, ToScreen, Volume } from "./film.ts";

/**
 * The import above is for types alone; the library itself must already be on the page as a global.
 */
declare const shaka: typeof shakaPlayer;

const spanish = /^es\b/i.test(navigator.language);
const texts = {
  ready: spanish
    ? "Lista. Elige esta pantalla en la lista de receptores."
    : "Ready. Choose this screen in the list of receivers.",
  off: spanish ? "Esta pantalla está apagada." : "This screen is turned off.",
  loading: spanish ? "Cargando…" : "Loading…",
  failed: spanish ? "No se pudo reproducir." : "It could not be played.",
  sound: spanish ? "Activar sonido" : "Turn sound on",
};
const element = (id: string) => document.getElementById(id)!;
const video = document.querySelector("video")!;
const bar = document.querySelector<HTMLElement>("#bar i")!;
const sound = element("sound");
sound.textContent = texts.sound;

let through = "";
/**
 * 0 while there is none, and then nothing is reported.
 */
let film = 0;
/**
 * What was last asked for, which may change while the film is still opening.
 */
let wantsToPlay = false;
/**
 * Null also for films that the video element reads by itself.
 */
let player: shakaPlayer.Player | null = null;
let socket: WebSocket;
let aboutEnds = 0;

const handlers: { [K in ToScreen["kind"]]: (message: Extract<ToScreen, { kind: K }>) => void } = {
  welcome({ name, volume, through: address }) {
    through = address;
    document.title = name;
    element("name").textContent = name;
    rest(texts.ready);
    setVolume(volume);
  },
  show: (message) => void show(message.film, message.content),
  play() {
    wantsToPlay = true;
    void start();
  },
  pause() {
    wantsToPlay = false;
    video.pause();
  },
  seek({ positionMs }) {
    video.currentTime = startOfFilm() + positionMs / 1000;
    showAbout();
  },
  clear() {
    film = 0;
    void empty().then(() => rest(texts.ready));
  },
  volume: ({ volume }) => setVolume(volume),
};

function connect(): void {
  socket = new WebSocket(`ws://${location.host}/screen`);
  socket.onmessage = ({ data }) => {
    const message = JSON.parse(data) as ToScreen;
    // If film 3 is on, a "pause" for film 2 is late and must not touch it. "show" brings the new
    // number, and messages without one always pass.
    const isOld = "film" in message && message.kind !== "show" && message.film !== film;
    if (!isOld) handlers[message.kind](message as never);
  };
  socket.onclose = () => {
    // Cleared first, so that a film still opening gives up instead of appearing on a screen that
    // is off.
    film = 0;
    void empty().then(() => rest(texts.off));
    setTimeout(connect, 1000);
  };
}

async function show(number: number, content: Film): Promise<void> {
  film = number;
  wantsToPlay = true;
  await empty();
  // Emptying takes time, and another "show" or "clear" may have come meanwhile. The same goes for
  // opening below.
  if (film !== number) return;
  element("title").textContent = content.title;
  element("line").textContent = content.line;
  rest(texts.loading);
  tell("loading");
  try {
    await open(content);
    if (film !== number) return;
    if (content.subtitle) await addSubtitle(content);
    else if (content.showsOwnSubtitles) showOwnSubtitles();
    document.body.dataset.state = "film";
    showAbout();
    // A "pause" during loading leaves the film standing at its first picture.
    if (wantsToPlay) await start();
  } catch (error) {
    if (film === number) fail(error);
  }
}

/** Devices read through their own process. */
function addressFor({ readsAs }: Film, url: string): string {
  return readsAs === "device" ? through + encodeURIComponent(url) : url;
}

async function open(content: Film): Promise<void> {
  const startSeconds = content.positionMs / 1000;
  // Types such as "application/x-mpegURL" and "application/dash+xml" need the library; the rest go
  // straight to the video element.
  if (!/mpegurl|dash/i.test(content.mimeType)) {
    video.src = addressFor(content, content.url);
    await once("loadedmetadata");
    if (startSeconds > 0) video.currentTime = startSeconds;
    return;
  }
  shaka.polyfill.installAll();
  player = new shaka.Player();
  await player.attach(video);
  player.addEventListener("error", (event) => fail((event as unknown as { detail: unknown }).detail));
  if (content.readsAs === "device") {
    const network = player.getNetworkingEngine()!;
    network.registerRequestFilter((_type, request) => {
      // Addresses that already lead through the process are left alone, or they would be wrapped
      // twice.
      request.uris = request.uris.map((uri) => (uri.startsWith(through) ? uri : addressFor(content, uri)));
    });
    network.registerResponseFilter((_type, response) => {
      // The library resolves relative addresses in a manifest against this one, so it has to be
      // the film's own again.
      if (response.uri.startsWith(through)) response.uri = decodeURIComponent(response.uri.slice(through.length));
    });
  }
  // A start of 0 is left out, so the library chooses: the beginning of a film, but the live edge
  // of a live stream.
  await player.load(content.url, startSeconds || undefined, content.mimeType);
}

async function addSubtitle(content: Film): Promise<void> {
  const { url, language } = content.subtitle!;
  const answer = await fetch(addressFor(content, url));
  // Ends up in `show`, so a subtitle that can't be read fails the film.
  if (!answer.ok) throw new Error(`The subtitle could not be read: ${answer.status}`);
  const track = document.createElement("track");
  track.kind = "subtitles";
  track.srclang = language;
  const text = await answer.text();
  // Browsers read only WebVTT here. SubRip text gets the header, and "00:00:01,500" becomes
  // "00:00:01.500".
  const cues = text.startsWith("WEBVTT") ? text : `WEBVTT\n\n${text.replace(/(:\d\d),(\d{3})/g, "$1.$2")}`;
  track.src = URL.createObjectURL(new Blob([cues], { type: "text/vtt" }));
  video.append(track);
  track.track.mode = "showing";
}

function showOwnSubtitles(): void {
  const own = player?.getTextTracks().find(({ primary }) => primary);
  if (own) player!.selectTextTrack(own);
}

/** Browsers may refuse sound until somebody touches the page: then the film runs without it. */
async function start(): Promise<void> {
  try {
    await video.play();
  } catch (error) {
    // Other refusals are passed over, such as when a pause or a new film interrupts the start.
    if ((error as Error).name !== "NotAllowedError") return;
    video.muted = true;
    sound.hidden = false;
    await video.play().catch(fail);
  }
}

/**
 * The library lets go of the video element before its source is removed. The final `load` makes
 * the element drop what it held.
 */
async function empty(): Promise<void> {
  await player?.destroy();
  player = null;
  video.replaceChildren();
  video.removeAttribute("src");
  video.load();
}

function once(event: string): Promise<void> {
  return new Promise((resolve, reject) => {
    const failed = () => reject(video.error ?? new Error("The film could not be read"));
    video.addEventListener(event, () => resolve(), { once: true });
    video.addEventListener("error", failed, { once: true });
  });
}

function rest(note: string): void {
  document.body.dataset.state = "rest";
  element("note").textContent = note;
}

/**
 * Leaves the "film" state, so that the timer doesn't report "paused" right after the failure. An
 * error with code 4 and no message gives "error 4".
 */
function fail(error: unknown): void {
  const { code, message } = error as { code?: number; message?: string };
  rest(texts.failed);
  tell("failed", `${message || "error"} ${code ?? ""}`.trim());
}

function setVolume({ level, muted }: Volume): void {
  video.volume = level;
  // While the button is shown, the browser has refused sound, and only a click may turn it on.
  if (sound.hidden) video.muted = muted;
}

/** A stream that began long ago has its start anywhere. */
function startOfFilm(): number {
  return player ? player.seekRange().start : 0;
}

function showAbout(): void {
  document.body.dataset.showsAbout = "";
  clearTimeout(aboutEnds);
  aboutEnds = window.setTimeout(() => {
    // While paused it stays; "playing" starts the four seconds anew.
    if (!video.paused) delete document.body.dataset.showsAbout;
  }, 4000);
}

function tell(playback: FilmStatus["playback"], reason?: string): void {
  if (film === 0 || socket.readyState !== WebSocket.OPEN) return;
  // The duration is NaN before it is known and Infinity for a live stream; both become null.
  const durationMs = Number.isFinite(video.duration) ? Math.round(video.duration * 1000) : null;
  const positionMs = Math.max(0, Math.round((video.currentTime - startOfFilm()) * 1000));
  const message: FromScreen = { film, status: { playback, positionMs, durationMs, ...(reason && { reason }) } };
  socket.send(JSON.stringify(message));
}

function tellHowItGoes(): void {
  if (document.body.dataset.state !== "film" || video.error) return;
  // An ended video counts as paused too, so the end is asked for first.
  const playback = video.ended
    ? "ended"
    : video.paused
      ? "paused"
      : video.readyState < HTMLMediaElement.HAVE_FUTURE_DATA
        ? "buffering"
        : "playing";
  bar.style.width = `${(100 * video.currentTime) / (video.duration || 1)}%`;
  tell(playback);
}

for (const event of ["playing", "pause", "waiting", "seeked", "ended", "durationchange"]) {
  video.addEventListener(event, tellHowItGoes);
}
video.addEventListener("pause", showAbout);
video.addEventListener("playing", showAbout);
video.addEventListener("error", () => {
  // While a film is opening, `once` or the library reports the error, and `show` passes it on.
  if (video.error && document.body.dataset.state === "film") fail(video.error);
});
setInterval(tellHowItGoes, 500);
sound.onclick = () => {
  video.muted = false;
  sound.hidden = true;
};
connect();
