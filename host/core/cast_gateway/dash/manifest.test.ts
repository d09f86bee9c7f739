/*
 * Compares manifests before and after their addresses are rewritten, with prefixed names, CDATA,
 * comments and unfinished text among them.
 */
import { expect, test } from "vitest";
import { manifestForReceiver } from "./manifest.ts";

/**
 * The brackets show which addresses were handed over, and in which resolved form.
 */
const place = (address: string) => `[${address}]`;

test.each([
  [
    "<d:MPD><d:Location>https://a.b/x</d:Location><d:Period/></d:MPD>",
    "<d:MPD><d:BaseURL>[https://a.b/c/]</d:BaseURL><d:Period/></d:MPD>",
  ],
  [
    "<MPD><BaseURL>d/</BaseURL><BaseURL><![CDATA[//e.f/?a&b]]></BaseURL><Period><BaseURL>g/</BaseURL>",
    "<MPD><BaseURL>[https://a.b/c/d/]</BaseURL><BaseURL><![CDATA[[https://e.f/?a&b]]]></BaseURL><Period><BaseURL>g/</BaseURL>",
  ],
  [
    `<MPD><BaseURL>https://e.f/</BaseURL><Period><A media="/$Number%05d$?a=1&amp;b" index='i' bitstreamSwitching="true"/>`,
    `<MPD><BaseURL>[https://e.f/]</BaseURL><Period><A media="[https://e.f/$Number%05d$?a=1&amp;b]" index='i' bitstreamSwitching="true"/>`,
  ],
  ["<!-- <Period> --><MPD>", "<!-- <Period> --><MPD>"],
])("%s is handed on with the addresses of the gateway", (text, expected) => {
  expect(manifestForReceiver(text, "https://a.b/c/film.mpd?s", place)).toBe(expected);
});

test("a long text that never says what it seems to begin is handed on at once", () => {
  // Tags and quotes that are never properly closed: searching the rest of the text anew for each
  // of the 200,000 would take far too long.
  const text = `<MPD><Period>${'<BaseURL media="'.repeat(200_000)}`;
  expect(manifestForReceiver(text, "https://a.b/", place)).toContain("<MPD><BaseURL>[https://a.b/]</BaseURL><Period>");
});
