/*
 * Holds the help texts as plain data, in Spanish and English, together with what each topic points
 * to. A reader of the list filters it by isOnTv, takes the words by calling title and answer, and
 * uses tourTarget and action to find the control or the deed that belongs to them. Nothing here
 * performs an action; it is only named.
 */
import { pick } from "../../ui_kit/index.ts";
import type { TourTarget } from "../tour/tour_targets.ts";

/**
 * A closed set of names: whoever carries the actions out can have the compiler check that none is
 * left over.
 */
export type HelpActionName = "providerPicker" | "search" | "favoritesTab" | "libraryTab" | "settingsTab" | "replayTour";

/** A question that the guided tour, the assistant and the help on a TV answer with the same words. */
export interface HelpTopic {
  /**
   * Unique within the list and independent of the language, unlike the title.
   */
  readonly id: string;
  /**
   * A function, so that pick runs when the text is needed. A plain string would keep the language
   * that was in force when the module loaded.
   */
  readonly title: () => string;
  readonly answer: () => string;
  /** The control that the tour shows with it. */
  readonly tourTarget: TourTarget | null;
  /**
   * Null where the topic only explains, as with "cast", which has a control to show but nothing to
   * start.
   */
  readonly action: HelpActionName | null;
  /**
   * False for "cast", "library" and "tour"; the other four topics hold for a TV as well.
   */
  readonly isOnTv: boolean;
}

/**
 * The order is part of the data: a reader that goes through the list gets the site first and the
 * repeat of the tour last.
 */
export const helpTopics: readonly HelpTopic[] = [
  {
    id: "site",
    title: () => pick("Cambiar de sitio", "Change the site"),
    answer: () =>
      pick(
        "El botón con el nombre del sitio muestra los demás catálogos. Elige uno y el inicio cambia con él.",
        "The button with the site's name lists the other catalogues. Choose one, and the home page follows.",
      ),
    tourTarget: "provider",
    action: "providerPicker",
    isOnTv: true,
  },
  {
    id: "search",
    title: () => pick("Buscar un título", "Find a title"),
    answer: () =>
      pick(
        "Busca una película o serie por su nombre, en este sitio o en todos a la vez.",
        "Look for a film or series by its name, on this site or on all of them at once.",
      ),
    tourTarget: "search",
    action: "search",
    isOnTv: true,
  },
  {
    id: "cast",
    title: () => pick("Enviar al televisor", "Send to a television"),
    answer: () =>
      pick(
        "El botón de transmitir envía el vídeo a un televisor de tu red.",
        "The cast button sends the video to a television on your network.",
      ),
    tourTarget: "cast",
    action: null,
    isOnTv: false,
  },
  {
    id: "favorites",
    title: () => pick("Favoritos e historial", "Favorites and history"),
    answer: () =>
      pick(
        "Los títulos que guardas y los que ya has empezado a ver están juntos aquí.",
        "The titles that you save and those that you have begun to watch are together here.",
      ),
    tourTarget: "favorites",
    action: "favoritesTab",
    isOnTv: true,
  },
  {
    id: "library",
    title: () => pick("Descargas y medios propios", "Downloads and your own media"),
    answer: () =>
      pick(
        "La biblioteca reúne tus descargas y los vídeos de este dispositivo.",
        "The library brings together your downloads and the videos on this device.",
      ),
    tourTarget: "library",
    action: "libraryTab",
    isOnTv: false,
  },
  {
    id: "settings",
    title: () => pick("Tema, idioma y reproducción", "Theme, language and playback"),
    answer: () =>
      pick(
        "En la configuración eliges los colores, el idioma y cómo se reproducen los vídeos.",
        "In the settings you choose the colours, the language and how videos play.",
      ),
    tourTarget: "settings",
    action: "settingsTab",
    isOnTv: true,
  },
  {
    id: "tour",
    // The one topic without a tour target: it starts the tour and has no control of its own to
    // show.
    title: () => pick("Repetir el recorrido", "See the tour again"),
    answer: () =>
      pick("El recorrido te enseña otra vez los controles principales.", "The tour shows you the main controls again."),
    tourTarget: null,
    action: "replayTour",
    isOnTv: false,
  },
];
