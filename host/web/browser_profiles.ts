/** Headers as a browser sends them when it opens a page. */
const pageHeaders = {
  accept: "text/html,application/xhtml+xml,application/xml;q=0.9,image/avif,image/webp,*/*;q=0.8",
  "accept-language": "es-ES,es;q=0.9,en;q=0.8",
  "upgrade-insecure-requests": "1",
  "sec-fetch-dest": "document",
  "sec-fetch-mode": "navigate",
  "sec-fetch-site": "none",
  "sec-fetch-user": "?1",
};

/**
 * The major version here, 142, is also written into the user-agent that chrome() builds. Change
 * both together, or the headers of one profile contradict each other.
 */
const chromeBrands = '"Chromium";v="142", "Google Chrome";v="142", "Not_A Brand";v="99"';

/**
 * `mobile` shows in two headers that must agree: "Mobile " before Safari in the user-agent, and ?1
 * in sec-ch-ua-mobile. The platform is sent inside double quotes, which are part of the value.
 */
function chrome(system: string, platform: string, mobile: boolean): Record<string, string> {
  return {
    ...pageHeaders,
    "user-agent": `Mozilla/5.0 (${system}) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/142.0.0.0 ${
      mobile ? "Mobile " : ""
    }Safari/537.36`,
    "sec-ch-ua": chromeBrands,
    "sec-ch-ua-mobile": mobile ? "?1" : "?0",
    "sec-ch-ua-platform": `"${platform}"`,
  };
}

/**
 * One object serves both as the "chrome" profile and as the answer for unknown names.
 */
const desktop = chrome("Windows NT 10.0; Win64; x64", "Windows", false);
const profiles: Readonly<Record<string, Record<string, string>>> = {
  chrome: desktop,
  "chrome-mobile": chrome("Linux; Android 10; K", "Android", true),
  firefox: {
    ...pageHeaders,
    "user-agent": "Mozilla/5.0 (Windows NT 10.0; Win64; x64; rv:145.0) Gecko/20100101 Firefox/145.0",
  },
  safari: {
    ...pageHeaders,
    "user-agent":
      "Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7) AppleWebKit/605.1.15 (KHTML, like Gecko) Version/18.6 Safari/605.1.15",
  },
};

/** What a script in a page sends when it fetches a film. */
export function fetchHeadersOfBrowser(name: string): Record<string, string> {
  const ofPage = Object.entries(headersOfBrowser(name));
  // The pattern is open at its end, so sec-ch-ua also takes sec-ch-ua-mobile and
  // sec-ch-ua-platform. What describes opening a page, such as sec-fetch-mode, falls away.
  const own = ofPage.filter(([header]) => /^(user-agent|accept-language|sec-ch-ua)/.test(header));
  return { accept: "*/*", ...Object.fromEntries(own) };
}

/** An unknown name gives the most common browser. */
export function headersOfBrowser(name: string): Record<string, string> {
  // Object.hasOwn keeps a name like "constructor" from finding something inherited. The answer is
  // the shared profile itself, so a caller that wants to change it must copy it first.
  return Object.hasOwn(profiles, name) ? profiles[name]! : desktop;
}
