export type AboutLinkKind =
  | "website"
  | "email"
  | "privacy"
  | "terms"
  | "telegram"
  | "youtube"
  | "x"
  | "facebook"
  | "instagram"
  | "tiktok"
  | "whatsapp"
  | "discord"
  | "github"
  | "other";

const serviceDomains: readonly [kind: AboutLinkKind, ...domains: readonly string[]][] = [
  ["telegram", "t.me", "telegram.me", "telegram.org"],
  ["youtube", "youtube.com", "youtu.be"],
  ["x", "x.com", "twitter.com"],
  ["facebook", "facebook.com", "fb.com", "fb.me"],
  ["instagram", "instagram.com"],
  ["tiktok", "tiktok.com"],
  ["whatsapp", "wa.me", "whatsapp.com"],
  ["discord", "discord.gg", "discord.com"],
  ["github", "github.com"],
];

/** The service that a host belongs to. */
export function linkKindForHost(host: string): AboutLinkKind {
  const name = host.toLowerCase();
  const isPartOf = (domain: string) => name === domain || name.endsWith(`.${domain}`);
  return serviceDomains.find(([, ...domains]) => domains.some(isPartOf))?.[0] ?? "other";
}

let storeSite = "https://play.google.com";

/** A setting, without a slash at its end; an empty one changes nothing. */
export function setStoreSite(address: string): void {
  storeSite = address || storeSite;
}

/** An application's page in the store. */
export function storePageOf(packageId: string): string {
  return `${storeSite}/store/apps/details?${new URLSearchParams({ id: packageId })}`;
}
