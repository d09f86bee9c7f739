/*
 * Decides which sources a site offers for a title or episode and describes each as a file or a
 * page to open. One function chooses the ways, clips and servers; the list of sources and the
 * media announced in advance both build on it, so they agree for the same request. Sources behind
 * a page carry a stream name made of way and clip id, which is taken apart again when that page is
 * asked for. Nothing is stored between the two requests.
 */
import type { Language } from "../catalogue/names.ts";
import { randomFrom } from "../catalogue/random.ts";
import type { Title } from "../catalogue/titles.ts";
import { clipById, clipsOf, editionOf, expiringAddress, type MediaClip } from "../media/index.ts";
import {
  type Site,
  titleBehindDoor,
  titleInTorrentOnly,
  titleWithDeadSource,
  titleWithLiveStream,
} from "./site_list.ts";

/** Where a site lets a title be watched: a media file, a page that leads to one, or a page to watch it on. */
type Source = {
  server: string;
  /**
   * Text for the viewer, such as a length or a quality; nothing here reads it back.
   */
  note: string;
  file?: string;
  page?: string;
  web?: string;
  torrent?: true;
  headers?: Record<string, string>;
  subtitles?: { file: string; label: string; language: string }[];
  format?: "hls" | "dash" | "other";
  extension?: string;
  severalAudios?: true;
  live?: true;
};

/**
 * How a source reaches the viewer. Some ways are also kinds of clip; the others wrap an ordinary
 * clip in a page or an unusual address.
 */
type Way =
  | "mp4"
  | "mkv"
  | "hls"
  | "dash"
  | "guarded"
  | "page"
  | "twoPages"
  | "web"
  | "scripted"
  | "door"
  | "live"
  | "torrent"
  | "fault"
  | "dead";

/** What the sites' servers offer, by turns: the first way of each is one that plays at once everywhere. */
const servedWays: Way[][] = [
  ["mp4", "hls", "torrent"],
  ["page", "mkv", "web"],
  ["hls", "dash", "scripted"],
  ["guarded", "mp4", "twoPages"],
];

/** How long the address behind a page holds. */
const pageLifetimeSeconds = 600;

type AskedEpisode = { season: string | null; episode: string | null };
type Offer = { way: Way; clip: MediaClip; server: string };

function offersOf(site: Site, title: Title, episode: AskedEpisode, language: Language): Offer[] {
  // Site, title, season and episode all go into the seed, so each combination has a draw of its
  // own.
  const random = randomFrom(`sources ${site.id} ${title.slug} ${episode.season} ${episode.episode}`);
  const offer = random.pick(servedWays);
  // From here on a later rule replaces an earlier one. The last "else" belongs to the torrent-only
  // title alone, so on a site that fails now and then the other special titles also get one normal
  // way followed by "fault".
  let ways = site.id === "Lumora1" ? offer : offer.slice(0, 2);
  if (site.catalogType === "torrent") ways = ["torrent"];
  if (title.slug === titleWithDeadSource) ways = ["dead", "mp4", "hls"];
  if (title.slug === titleBehindDoor) ways = ["mp4", "door"];
  if (title.slug === titleWithLiveStream) ways = ["mp4", "live"];
  if (title.slug === titleInTorrentOnly) ways = ["torrent"];
  else if (site.failsEvery > 0) ways = [...offer.slice(0, 1), "fault"];
  const clips = clipsOf(editionOf(title, language));
  const servers = random.shuffled(site.servers);
  return ways.map((way, index) => {
    // Nobody waits long for the first one, on a new machine either; others may be long films.
    const clip = clipFor(way, clips, index === 0 ? 0 : random.next());
    return { way, clip, server: servers[index]! };
  });
}

export function sourcesOf(
  site: Site,
  title: Title,
  episode: AskedEpisode,
  language: Language,
  origin: string,
): Source[] {
  return offersOf(site, title, episode, language).map(({ way, clip, server }) => ({
    server,
    ...sourceOf(way, clip, site, origin),
  }));
}

/** The media that play first when somebody presses Play; null when they need no making beforehand. */
export function firstMediaOf(site: Site, title: Title, language: Language): string | null {
  // Season and episode are null, as in a request without them, so the seed matches and the clip
  // found here is the one that such a request lists first.
  const [first] = offersOf(site, title, { season: null, episode: null }, language);
  if (first?.clip.kind === "mp4") return first.clip.path;
  return first?.clip.kind === "hls" ? `/media/${editionOf(title, language).name}/adaptive/video-720` : null;
}

const isGuarded = (clip: MediaClip) => clip.headers !== undefined;
/**
 * A length of zero marks a live stream, which has no end to measure.
 */
const isLive = (clip: MediaClip) => clip.durationSeconds === 0;

function clipFor(way: Way, clips: MediaClip[], chance: number): MediaClip {
  const fits = (clip: MediaClip) => {
    if (way === "guarded") return isGuarded(clip);
    if (way === "live") return isLive(clip);
    // Ways that are no kind of clip themselves, such as "page", "door" or "dead", are given an
    // mp4.
    const kind = way === "mkv" || way === "hls" || way === "dash" || way === "torrent" || way === "fault" ? way : "mp4";
    return clip.kind === kind && !isGuarded(clip) && !isLive(clip);
  };
  const fitting = clips.filter(fits);
  // Squaring leans towards the front of the list: with 10 fitting clips, a chance of 0.5 gives
  // 0.25 × 10 and so index 2, and 0 gives the first. At least one clip has to fit, and the chance
  // must stay below 1.
  return fitting[Math.floor(chance ** 2 * fitting.length)]!;
}

/**
 * Facts that do not apply are left undefined, and JSON omits them. An mkv has format "other" and
 * is told apart by its extension.
 */
function fileFacts(clip: MediaClip, origin: string) {
  return {
    headers: clip.headers,
    subtitles: clip.subtitles?.map(({ path, label, language }) => ({ file: `${origin}${path}`, label, language })),
    format: clip.kind === "hls" || clip.kind === "dash" ? clip.kind : ("other" as const),
    extension: { hls: "m3u8", dash: "mpd", mkv: "mkv" }[clip.kind as string] ?? "mp4",
    live: isLive(clip) || undefined,
    severalAudios: (clip.languages?.length ?? 0) > 1 ? (true as const) : undefined,
  };
}

function sourceOf(way: Way, clip: MediaClip, site: Site, origin: string): Omit<Source, "server"> {
  // Rounded, but never below one: 20 seconds reads "1 min" and 90 seconds "2 min".
  const minutes = isLive(clip) ? "En directo · Live" : `${Math.max(1, Math.round(clip.durationSeconds / 60))} min`;
  switch (way) {
    case "torrent":
      return { note: "Torrent", file: `${origin}${clip.path}`, torrent: true, extension: "torrent" };
    case "dead":
      // The address is built from the clip's id under "/media/gone" instead of its path, while
      // note and extension look like those of any file.
      return { note: "1080p", file: `${origin}/media/gone/${clip.id}.mp4`, format: "other", extension: "mp4" };
    case "web":
      return { note: "Web", page: `${origin}/pages/player/${clip.id}`, web: `${origin}/pages/player/${clip.id}` };
    case "scripted":
    case "door":
      return { note: "Web", page: `${origin}/pages/${way}/${clip.id}` };
    case "page":
    case "twoPages":
      // The last part must keep the form "way-id", since streamOf reads it back.
      return { note: `HD · ${minutes}`, page: `${origin}/sites/${site.id}/streams/${way}-${clip.id}` };
    case "fault":
      return { note: clip.title, file: `${origin}${clip.path}`, format: "other", extension: "mp4" };
    default:
      return {
        note: `${clip.kind.toUpperCase()} · ${minutes}`,
        file: `${origin}${clip.path}`,
        ...fileFacts(clip, origin),
      };
  }
}

/** What the page of a stream leads to: the media file with its lifetime, or another page. */
export function streamOf(name: string, origin: string): object | null {
  // The split is at the first hyphen after the way, so an id may contain hyphens itself.
  const [, way, id] = /^(page|twoPages)-(.+)$/.exec(name) ?? [];
  const clip = clipById(id ?? "");
  if (clip?.kind !== "mp4") return null;
  // The next page is always of the "page" sort, so the chain ends after one more step. It can name
  // a fixed site because streams are looked up without regard to the site.
  if (way === "twoPages") return { next: `${origin}/sites/Lumora1/streams/page-${clip.id}` };
  // The address is made anew for each request, and "seconds" tells the caller how long it was
  // asked to hold.
  const { url } = expiringAddress(clip.path, pageLifetimeSeconds);
  return { ...fileFacts(clip, origin), file: `${origin}${url}`, seconds: pageLifetimeSeconds };
}
