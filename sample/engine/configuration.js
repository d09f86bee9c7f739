/*
 * Answers the application's request for its settings with one bundle: the sites, the start route,
 * the addresses of its own pages and the texts of a notice. The language is noted before anything
 * else, since the site labels and the name of the news link are picked by it, whereas the notice
 * and the radio's description go out in both languages.
 */
import { actAside } from "./application.js";
import { languageOn, rememberLanguage, worldUrl } from "./world.js";

const sites = "__SITES__";
/** Null unless this world was started with ads. */
const adIdManager = "__ADS__";

export function getEngineBundle({ constants }) {
  rememberLanguage(constants?.language);
  // Copies each site and replaces its labels with the one in that site's language. The shared
  // `sites` keeps them all, so a later call in another language still finds its own.
  const inLanguage = ([id, site]) => [id, { ...site, sublabel: site.sublabel[languageOn(id)] }];
  // Not awaited, and a failure is only logged, so the progress message can't hold up the bundle.
  actAside("loadingState", { progress: 80 });
  return {
    eeuurr: "",
    sites: Object.fromEntries(Object.entries(sites).map(inLanguage)),
    startRoute: constants?.isTv ? "/mainlayouttv" : "/mainlayout",
    adIdManager,
    config: {
      updates: { play: { minVersionCode: 1, latestVersionCode: 1 } },
      about: {
        website: `${worldUrl}/pages/about`,
        email: "hola@lumora.example",
        links: { [languageOn("Lumora1") === "es" ? "Novedades" : "News"]: `${worldUrl}/pages/news` },
        privacyPolicy: `${worldUrl}/pages/privacy`,
        terms: `${worldUrl}/pages/terms`,
        apps: [
          {
            packageId: "example.lumora.radio",
            name: "Lumora Radio",
            url: `${worldUrl}/pages/radio`,
            icon: `${worldUrl}/t/p/w200_and_h200_face/film-5022-poster-xx.jpg`,
            description: {
              es: "Bandas sonoras y programas de cine para escuchar con los ojos cerrados.",
              en: "Soundtracks and film programmes to listen to with your eyes closed.",
            },
          },
        ],
        showLicenses: true,
      },
    },
    remoteConfig: {
      enabledApp: true,
      urlPlayStore: `${worldUrl}/pages/store`,
      urlPrivacyPolicy: `${worldUrl}/pages/privacy`,
      urlTerms: `${worldUrl}/pages/terms`,
      importantNotice: {
        title: { es: "Estás en el mundo de muestra", en: "You are in the sample world" },
        content: {
          es: "Las películas, las personas y los carteles de este catálogo son inventados. Para ver tu propio catálogo, configura tu motor de contenidos.",
          en: "The films, people and posters of this catalogue are invented. To see a catalogue of your own, configure your content engine.",
        },
      },
    },
  };
}
