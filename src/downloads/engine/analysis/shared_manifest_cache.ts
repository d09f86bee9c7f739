export type SharedMediaManifestKind = "hls" | "dash";

export interface SharedManifestEntry {
  /** After redirects. */
  readonly finalUrl: string;
  readonly manifest: string;
  readonly kind: SharedMediaManifestKind;
  readonly contentType: string | null;
  /** Milliseconds since the epoch. */
  readonly expiresAt: number;
}

/** What makes two requests the same. */
export interface ManifestRequest {
  readonly url: string;
  readonly headers: Readonly<Record<string, string>>;
  readonly skipSsl: boolean;
}

const lifetimeMs = 45_000;
const mostEntries = 24;
const longestManifest = 524_288;

/** Manifests that several parts of the application want within seconds of each other. */
export class SharedMediaManifestCache {
  /** The latest used last. */
  readonly #entries = new Map<string, SharedManifestEntry>();

  /** The entry is answered even when it is too long to be kept. */
  putSharedManifest(request: ManifestRequest, found: Omit<SharedManifestEntry, "expiresAt">): SharedManifestEntry {
    this.#prune();
    const entry = { ...found, expiresAt: Date.now() + lifetimeMs };
    if (entry.manifest.length <= longestManifest) this.#insert(keyOf(request), entry);
    return entry;
  }

  getSharedManifest(request: ManifestRequest): SharedManifestEntry | null {
    this.#prune();
    const key = keyOf(request);
    const entry = this.#entries.get(key);
    if (entry) this.#insert(key, entry);
    return entry ?? null;
  }

  #insert(key: string, entry: SharedManifestEntry): void {
    this.#entries.delete(key);
    this.#entries.set(key, entry);
    if (this.#entries.size > mostEntries) this.#entries.delete(this.#entries.keys().next().value!);
  }

  #prune(): void {
    for (const [key, { expiresAt }] of this.#entries) if (expiresAt <= Date.now()) this.#entries.delete(key);
  }
}

/** For the whole application. */
export const sharedManifests = new SharedMediaManifestCache();

function keyOf({ url, headers, skipSsl }: ManifestRequest): string {
  const fields = Object.entries(headers).map(([name, value]) => `${name.toLowerCase()}\u0000${value}`);
  return [skipSsl, fields.sort().join("\u0001"), url.trim()].join("\u0002");
}
