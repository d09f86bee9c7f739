/*
 * Checks what becomes of good, malformed and missing values in the "about" configuration. A row of
 * the first table names only the fields that differ from the empty content, and the test merges
 * the two before it compares. Further tests cover the store's address, the fallback for legal
 * links and the choice among languages.
 */
import { expect, test } from "vitest";
import { parseJson } from "../../shared/json/ordered_json.ts";
import { type AboutContent, localizedText, parseAboutConfig } from "./about_config.ts";
import { setStoreSite } from "./outside_services.ts";

/**
 * Licences are on by default and only a real `false` turns them off, which is why the row with the
 * text "false" expects no difference.
 */
const nothing: AboutContent = { contactLinks: [], legalLinks: [], apps: [], showsLicences: true };
const link = (kind: string, address: string, text: string | null = null) => ({ kind, address, text });
/**
 * Also the base for the row with "a&b": having no url, that app gets a store page with the
 * ampersand escaped as %26, and its icon "x" is no web address, so null stays.
 */
const radio = { name: "Radio", description: "", address: "https://radio.example", icon: null };

// The configurations are JSON texts, not object literals, because the order of keys matters: the
// link "2" has to come out before "1", while a plain object would put such number-like keys in
// ascending order.
test.each<[about: string, content: object]>([
  ["null", {}],
  ['"text"', {}],
  ['{"showLicenses": "false"}', {}],
  ['{"showLicenses": false}', { showsLicences: false }],
  ['{"website": " https://a.example/b "}', { contactLinks: [link("website", "https://a.example/b")] }],
  ['{"website": "javascript:alert(1)", "terms": "ftp://a.example", "privacyPolicy": "https://"}', {}],
  ['{"email": "mailto:hi@a.example"}', { contactLinks: [link("email", "mailto:hi@a.example", "hi@a.example")] }],
  ['{"email": "hi@example"}', {}],
  [
    '{"links": {"2": "https://m.youtube.com/x", "1": "https://notx.com", " ": "https://x.com", "F": "ftp://x.com"}}',
    { contactLinks: [link("youtube", "https://m.youtube.com/x", "2"), link("other", "https://notx.com", "1")] },
  ],
  [
    '{"apps": [7, {"packageId": "own", "name": "We"}, {"packageId": "r", "name": "Radio", "url": "https://radio.example"}]}',
    { apps: [radio] },
  ],
  [
    '{"apps": [{"packageId": "a&b", "name": 7, "icon": "x"}]}',
    { apps: [{ ...radio, name: "7", address: "https://play.google.com/store/apps/details?id=a%26b" }] },
  ],
])("about %s", (about, content) => {
  const config = { about: parseJson(about) };
  // "none" is no web address, so it must not become a legal link. "own" is this application's
  // package, which keeps the app "We" out of the expected list.
  const sources = { config, languageCode: "es", privacyAddress: "", termsAddress: "none", packageName: "own" };
  expect(parseAboutConfig(sources)).toEqual({ ...nothing, ...content });
});

test("the store is a setting", () => {
  const config = { about: parseJson('{"apps": [{"packageId": "a", "name": "A"}]}') };
  const sources = { config, languageCode: "es", privacyAddress: "", termsAddress: "", packageName: null };
  // Changes a setting that the parser reads from outside its arguments. The rows above expect the
  // default store, so they have to run before this.
  setStoreSite("https://store.example");
  setStoreSite("");
  expect(parseAboutConfig(sources).apps[0]?.address).toBe("https://store.example/store/apps/details?id=a");
});

test("the addresses of the legal texts come from the remote configuration when there are no others", () => {
  const [privacyAddress, termsAddress] = ["https://a.example/p", "https://a.example/t"];
  const sources = { config: null, languageCode: "en", privacyAddress, termsAddress, packageName: null };
  const legalLinks = [link("privacy", privacyAddress), link("terms", termsAddress)];
  expect(parseAboutConfig(sources)).toEqual({ ...nothing, legalLinks });
});

test.each([
  [" a ", "a"],
  [{ EN: "english", es: " " }, "english"],
  [{ es: "español", en: "english" }, "español"],
  [{ fr: " ", de: "deutsch" }, "deutsch"],
  [{ default: 7 }, "7"],
  [null, ""],
])("the text of %o for a Portuguese viewer", (value, text) => {
  // No row has a text for "pt", so the fallbacks decide: Spanish, English, "default", then the
  // first text that isn't blank. The row with "EN" shows that the case of keys doesn't matter and
  // that a blank Spanish text counts as missing.
  expect(localizedText(value, "pt")).toBe(text);
});
