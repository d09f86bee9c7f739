/** The address that this script was served from; put in by the server. */
export const worldUrl = "__WORLD_URL__";

/** The interface's language when the application tells it; each site's own otherwise. */
let interfaceLanguage = null;

export function rememberLanguage(language) {
  interfaceLanguage = typeof language === "string" && language ? (language.startsWith("es") ? "es" : "en") : null;
}

export function languageOn(site) {
  return interfaceLanguage ?? (site === "Lumora" ? "en" : "es");
}

/** A site's data. Rejects when the site fails or answers with something else. */
export async function askSite(site, path, query = {}) {
  const entries = Object.entries({ lang: languageOn(site), ...query }).filter(
    ([, value]) => value != null && value !== "",
  );
  const text = entries.map(([key, value]) => `${key}=${encodeURIComponent(value)}`).join("&");
  const answer = await _native_fetch(`${worldUrl}/sites/${site}/${path}?${text}`, {
    method: "GET",
    redirect: "follow",
    headers: { accept: "application/json" },
  });
  const { status, body } = JSON.parse(answer);
  if (status !== 200) throw new Error(`${site} answered ${status}`);
  return JSON.parse(body);
}
