import { entriesOf, isJsonObject, type JsonObject } from "../../shared/json/ordered_json.ts";
import { isWholeWebAddress } from "../../shared/web_address.ts";
import { type AboutLinkKind, linkKindForHost, storePageOf } from "./outside_services.ts";

export interface AboutLink {
  readonly kind: AboutLinkKind;
  readonly address: string;
  /** The name that the configuration gives it, or the bare e-mail address. */
  readonly text: string | null;
}

export interface AboutApp {
  readonly name: string;
  /** May be empty. */
  readonly description: string;
  readonly address: string;
  readonly icon: string | null;
}

export interface AboutContent {
  readonly contactLinks: readonly AboutLink[];
  readonly legalLinks: readonly AboutLink[];
  readonly apps: readonly AboutApp[];
  readonly showsLicences: boolean;
}

interface AboutSources {
  /** Of the content engine; null before it has started. */
  readonly config: JsonObject | null;
  readonly languageCode: string;
  /** Used where the configuration has no address of its own. */
  readonly privacyAddress: string;
  readonly termsAddress: string;
  /** Of this application, which isn't listed among the developer's others; null while unknown. */
  readonly packageName: string | null;
}

/** Reads what the configuration says "about" the application; whatever is missing or wrong is left out. */
export function parseAboutConfig(sources: AboutSources): AboutContent {
  const value = sources.config?.about;
  const about = isJsonObject(value) ? value : {};
  const link = (kind: AboutLinkKind, ...addresses: readonly unknown[]): AboutLink[] => {
    const address = addresses.map(webUriOrNull).find((found) => found !== null);
    return address ? [{ kind, address, text: null }] : [];
  };
  return {
    contactLinks: [...link("website", about.website), ...emailLink(about.email), ...namedLinks(about.links)],
    legalLinks: [
      ...link("privacy", about.privacyPolicy, sources.privacyAddress),
      ...link("terms", about.terms, sources.termsAddress),
    ],
    apps: Array.isArray(about.apps) ? about.apps.flatMap((app) => appEntry(app, sources)) : [],
    showsLicences: about.showLicenses !== false,
  };
}

function emailLink(value: unknown): AboutLink[] {
  const email = trimmedText(value).replace(/^mailto:/i, "");
  if (!/^[^@\s]+@[^@\s]+\.[^@\s]+$/.test(email)) return [];
  return [{ kind: "email", address: `mailto:${encodeURIComponent(email).replace("%40", "@")}`, text: email }];
}

function namedLinks(links: unknown): AboutLink[] {
  if (!isJsonObject(links)) return [];
  return entriesOf(links).flatMap(([label, value]) => {
    const text = label.trim();
    const address = webUriOrNull(value);
    return text && address ? [{ kind: linkKindForHost(new URL(address).hostname), address, text }] : [];
  });
}

function appEntry(app: unknown, { languageCode, packageName }: AboutSources): AboutApp[] {
  if (!isJsonObject(app)) return [];
  const packageId = trimmedText(app.packageId);
  const name = trimmedText(app.name);
  if (!packageId || !name || packageId === packageName) return [];
  return [
    {
      name,
      description: localizedText(app.description, languageCode),
      address: webUriOrNull(app.url) ?? storePageOf(packageId),
      icon: webUriOrNull(app.icon),
    },
  ];
}

/** A text, or an object with one for each language: that of the language, else the Spanish, English or first one. */
export function localizedText(value: unknown, languageCode: string): string {
  if (typeof value === "string") return value.trim();
  if (!isJsonObject(value)) return "";
  const texts = entriesOf(value).map(([key, text]) => [key.toLowerCase(), trimmedText(text)] as const);
  for (const wanted of [languageCode.toLowerCase(), "es", "en", "default"]) {
    const found = texts.findLast(([key]) => key === wanted)?.[1];
    if (found) return found;
  }
  return texts.find(([, text]) => text)?.[1] ?? "";
}

/** Null for everything but a whole http or https address. */
function webUriOrNull(value: unknown): string | null {
  const text = trimmedText(value);
  return isWholeWebAddress(text) ? text : null;
}

function trimmedText(value: unknown): string {
  return value === null || value === undefined ? "" : String(value).trim();
}
