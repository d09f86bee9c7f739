/*
 * Answers two families of addresses with small HTML pages. `pageReply` takes the part after
 * "/pages/" as the name of a fixed text or of a way to play a clip; `videoSiteReply` finds a title
 * by its video key. Both build their HTML through `page`, while thumbnails are handed to the
 * picture route as a backdrop path. Names, clips and keys that aren't known get `notFound`.
 */
import { backdropPath } from "../art/pictures.ts";
import { pictureReply } from "../art/routes.ts";
import { languageOf, titles } from "../catalogue/titles.ts";
import { clipById, clipsOf, editionOf } from "../media/index.ts";
import { type Asked, notFound, type Reply, textReply } from "../reply.ts";
import { escaped } from "./markup.ts";

/**
 * Only `title` is escaped here; `body` goes in as it is, so callers escape what they put into it.
 */
function page(title: string, body: string): Reply {
  return textReply(
    `<!doctype html>
<html lang="es">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>${escaped(title)}</title>
<style>
body { margin: 0; min-height: 100vh; display: grid; place-content: center; background: #12141c; color: #eceaf4; font: 18px/1.6 system-ui, sans-serif; }
main { max-width: 34rem; padding: 2rem; }
video { width: 100vw; max-height: 100vh; background: #000; }
h1 { font-size: 1.8rem; line-height: 1.2; }
</style>
${body}
</html>
`,
    "text/html",
  );
}

/**
 * The keys are the names in "/pages/NAME". The texts are escaped when shown, so tags in them would
 * appear as text.
 */
const words: Record<string, [title: string, text: string]> = {
  about: [
    "Lumora",
    "El mundo de muestra de Lumora vive entero en este equipo. · Lumora's sample world lives on this machine alone.",
  ],
  news: [
    "Novedades · News",
    "Cada semana se emite un episodio nuevo de «Los reinos de Ámbar». · A new episode of The Amber Realms airs every week.",
  ],
  privacy: [
    "Privacidad · Privacy",
    "El mundo de muestra no guarda nada sobre ti. · The sample world keeps nothing about you.",
  ],
  terms: [
    "Términos · Terms",
    "Todo lo que ves aquí es inventado; disfrútalo. · Everything here is invented; enjoy it.",
  ],
  store: ["Lumora", "Ya tienes la última versión. · You already have the latest version."],
  ads: [
    "Este anuncio · This ad",
    "Lo eligió tu propio Lumora; nadie sabe que lo has visto. · Your own Lumora chose it; nobody knows that you saw it.",
  ],
  radio: [
    "Lumora Radio",
    "Bandas sonoras para escuchar con los ojos cerrados. · Soundtracks to listen to with your eyes closed.",
  ],
};

function videoPage(title: string, file: string): Reply {
  return page(title, `<video controls autoplay playsinline src="${escaped(file)}"></video>`);
}

/** The address appears only when the page's code runs, or when somebody presses the button. */
function hiddenVideoPage(title: string, file: string, behindButton: boolean): Reply {
  // Base64 has neither quotes nor angle brackets, so the statement fits into the script as well as
  // into the single-quoted `onclick`. `atob` gives one character per byte, so the path has to be
  // ASCII.
  const reveal = `document.querySelector("video").src = atob("${Buffer.from(file).toString("base64")}")`;
  return page(
    title,
    behindButton
      ? `<main><h1>${escaped(title)}</h1><button style="font: inherit; padding: .6em 1.4em" onclick='${reveal}'>Continuar · Continue</button><video hidden></video></main>`
      : `<video controls playsinline></video><script>${reveal}</script>`,
  );
}

/** "/pages/…": plain pages, and pages that play a clip. */
export function pageReply({ url }: Asked): Reply {
  // "/pages/player/7" splits into "", "pages", "player" and "7"; the first two are skipped.
  const [, , name = "", id = ""] = url.pathname.split("/");
  if (name === "player" || name === "scripted" || name === "door") {
    const clip = clipById(id);
    // An id without a clip fails this comparison too, so both cases end here.
    if (clip?.kind !== "mp4") return notFound;
    return name === "player"
      ? videoPage(clip.title, clip.path)
      : hiddenVideoPage(clip.title, clip.path, name === "door");
  }
  // `Object.hasOwn` keeps inherited names such as "constructor" from counting as pages.
  if (!Object.hasOwn(words, name)) return notFound;
  const [title, text] = words[name]!;
  return page(title, `<main><h1>${escaped(title)}</h1><p>${escaped(text)}</p></main>`);
}

/** The video site: watch pages at "/watch?v=KEY", players at "/embed/KEY", thumbnails at "/vi/KEY/SIZE.jpg". */
export async function videoSiteReply(asked: Asked, dataDir: string): Promise<Reply> {
  const { url } = asked;
  const key = url.pathname === "/watch" ? url.searchParams.get("v") : url.pathname.split("/")[2];
  const title = titles.find((one) => one.videoKeys.includes(key ?? ""));
  if (!title) return notFound;
  if (!url.pathname.startsWith("/vi/")) {
    // Plays the first clip of the edition in the browser's language; the `!` below relies on an
    // edition having at least one.
    const [film] = clipsOf(editionOf(title, languageOf(asked.headers["accept-language"])));
    return videoPage(film!.title, film!.path);
  }
  const size = url.pathname.endsWith("/mqdefault.jpg") ? "w300" : "w780";
  // The key's place among the title's keys picks the backdrop: the first key asks for number 2,
  // the second for number 3.
  return pictureReply(`/t/p/${size}${backdropPath(title, title.videoKeys.indexOf(key!) + 2)}`, dataDir);
}
