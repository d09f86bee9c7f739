/** Of so many bytes, this share of zeros and more means that every character takes two. */
const looked = 4096;
const zeroShare = 1 / 8;
/** Of the characters that aren't ASCII. In any other encoding nearly all are wrong. */
const mostWrong = 1 / 10;

/** What was usual before Unicode. */
const encodings: Readonly<Record<string, string>> = {
  "windows-874": "th",
  "windows-1250": "bs cs hr hu pl ro sk sl sq sr",
  "windows-1251": "be bg mk ru uk",
  "windows-1253": "el",
  "windows-1254": "tr",
  "windows-1255": "he",
  "windows-1256": "ar fa ur",
  "windows-1257": "et lt lv",
  "windows-1258": "vi",
  "euc-kr": "ko",
  shift_jis: "ja",
};
/** Enough to tell Latin letters from others. */
const lookedCharacters = 64 * 1024;
const latinEncodings = /^windows-125[0478]$/;
/** What is read so in no text of another language. */
const spanishMark = /[¡¿]\p{Lu}/u;

/** UTF-16 or UTF-8, else what is usual for the language, a tag such as "zh-TW"; null when it isn't known. */
export function decodeSubtitleBytes(bytes: Uint8Array, language: string | null): string {
  const encoding = utf16Of(bytes);
  if (encoding) return new TextDecoder(encoding).decode(bytes.subarray(0, bytes.length & ~1));
  const text = new TextDecoder("utf-8", { ignoreBOM: true }).decode(bytes);
  return isMostlyRight(text) ? text : decodeOldText(bytes, usualEncoding(language));
}

/** Counts one by one: a list of millions of characters takes seconds. */
function isMostlyRight(text: string): boolean {
  let [wrong, others] = [0, 0];
  for (let at = 0; at < text.length; at++) {
    const unit = text.charCodeAt(at);
    const isSecondHalf = unit >= 0xdc00 && unit <= 0xdfff;
    if (unit > 0x7f && !isSecondHalf) others++;
    if (unit === 0xfffd) wrong++;
  }
  return wrong <= others * mostWrong;
}

/** What the language was taken from, such as the name of a file, may mean something else. The bytes tell better. */
function decodeOldText(bytes: Uint8Array, usual: string): string {
  const western = new TextDecoder("windows-1252").decode(bytes);
  if (usual === "windows-1252") return western;
  const text = new TextDecoder(usual).decode(bytes);
  const isWestern = latinEncodings.test(usual) ? spanishMark.test(western) : mixesScripts(text);
  return isWestern ? western : text;
}

/** Accented letters that were read as those of another script stand among plain ones, "aсo" for "año". */
function mixesScripts(text: string): boolean {
  const start = text.slice(0, lookedCharacters);
  const others = start.match(/[^\p{ASCII}\p{P}\p{Z}]/gu) ?? [];
  const mixed = start.match(/(?<=[a-z])[^\p{ASCII}\p{P}\p{Z}]|[^\p{ASCII}\p{P}\p{Z}](?=[a-z])|\uFFFD/giu) ?? [];
  return mixed.length > 0 && mixed.length >= others.length / 2;
}

function usualEncoding(tag: string | null): string {
  if (!tag) return "windows-1252";
  const { language, script } = new Intl.Locale(tag).maximize();
  if (language === "zh" || language === "yue") return script === "Hant" ? "big5" : "gbk";
  if (language === "sr" && tag.includes("Cyrl")) return "windows-1251";
  return Object.keys(encodings).find((name) => encodings[name]!.split(" ").includes(language)) ?? "windows-1252";
}

/** By its mark, else by the zeros beside every digit and Latin letter, which no other text has. */
function utf16Of(bytes: Uint8Array): "utf-16le" | "utf-16be" | null {
  const [first, second] = bytes;
  if (first === 0xff && second === 0xfe) return "utf-16le";
  if (first === 0xfe && second === 0xff) return "utf-16be";
  const start = bytes.subarray(0, looked);
  const zeros = [0, 0];
  for (const [at, byte] of start.entries()) if (byte === 0) zeros[at % 2]!++;
  const [high, low] = zeros as [number, number];
  if (high + low < start.length * zeroShare || start.length === 0) return null;
  return low > high ? "utf-16le" : "utf-16be";
}
