/*
 * Holds the help questions as plain data: their words in two languages, the control that belongs
 * to each, and the action that can be offered with it. Nothing is computed until a reader calls
 * title(), answer() or tvAnswer(). The guided tour looks topics up by their tourTarget and leaves
 * out a target that has no topic or whose control isn't found.
 */
import {
  BookmarkIcon,
  CastIcon,
  type Icon,
  pick,
  SearchIcon,
  SettingsIcon,
  TourIcon,
  VideoLibraryIcon,
  WebsiteIcon,
} from "../../ui_kit/index.ts";
import type { TourTarget } from "./tour_targets.ts";

/**
 * Names instead of functions keep this list free of imports from the code that carries the actions
 * out. A new name needs its counterpart there.
 */
export type HelpActionName = "providerPicker" | "search" | "favoritesTab" | "libraryTab" | "settingsTab" | "replayTour";

/** A question that the guided tour, the assistant and the help on a TV answer with the same words. */
export interface HelpTopic {
  /**
   * Not the same as the tourTarget: the topic "site" has the target "provider". The tour matches
   * by target, so the id can't stand in for it.
   */
  readonly id: string;
  readonly icon: Icon;
  /**
   * A function, because pick() chooses the language when it is called. A plain string would be
   * fixed when this module loads and miss a later change of language.
   */
  readonly title: () => string;
  readonly answer: () => string;
  /** The control that the tour shows with it. */
  readonly tourTarget: TourTarget | null;
  /**
   * Null when there is nothing to do but explain. A topic can have a control without an action, as
   * "cast" does, or an action without a control, as "tour" does.
   */
  readonly action: HelpActionName | null;
  /** Null: there is no such thing on a TV. */
  readonly tvAnswer: (() => string) | null;
}

/**
 * The tour takes the first topic with a given target, so a second one with the same target would
 * not appear in it. The order of the steps comes from tourTargets; moving an entry here doesn't
 * change the tour.
 */
export const helpTopics: readonly HelpTopic[] = [
  {
    id: "site",
    icon: WebsiteIcon,
    title: () => pick("Cambiar de sitio", "Change the site"),
    answer: () =>
      pick(
        "El botón con el nombre del sitio muestra los demás catálogos. Elige uno y el inicio cambia con él.",
        "The button with the site's name lists the other catalogues. Choose one, and the home page follows.",
      ),
    tourTarget: "provider",
    action: "providerPicker",
    // Needs words of its own, since on a TV the sites stand at the top of Home and not behind a
    // button.
    tvAnswer: () =>
      pick(
        "Arriba, en Inicio, están todos los sitios. Elige uno y los títulos de abajo cambian con él.",
        "All sites stand at the top of Home. Choose one, and the titles below follow.",
      ),
  },
  {
    id: "search",
    icon: SearchIcon,
    title: () => pick("Buscar un título", "Find a title"),
    answer: () =>
      pick(
        "Busca una película o serie por su nombre, en este sitio o en todos a la vez.",
        "Look for a film or series by its name, on this site or on all of them at once.",
      ),
    tourTarget: "search",
    action: "search",
    tvAnswer: () =>
      pick(
        "Abre Buscar en el menú de la izquierda y escribe el nombre, o elige una de las búsquedas más frecuentes. Desde ahí también puedes buscar en todos los sitios a la vez.",
        "Open Search in the menu on the left and type the name, or choose one of the popular searches. From there you can also search every site at once.",
      ),
  },
  {
    id: "cast",
    icon: CastIcon,
    // The one topic with neither an action nor words for a TV. Its target still gives it a step in
    // the tour.
    title: () => pick("Enviar al televisor", "Send to a television"),
    answer: () =>
      pick(
        "El botón de transmitir envía el video a un televisor de tu red.",
        "The cast button sends the video to a television on your network.",
      ),
    tourTarget: "cast",
    action: null,
    tvAnswer: null,
  },
  {
    id: "favorites",
    icon: BookmarkIcon,
    title: () => pick("Favoritos e historial", "Favorites and history"),
    answer: () =>
      pick(
        "Los títulos que guardas y los que ya has empezado a ver están juntos aquí.",
        "The titles that you save and those that you have begun to watch are together here.",
      ),
    tourTarget: "favorites",
    action: "favoritesTab",
    // Quotes a button and a menu entry of other screens. When those labels change, both languages
    // here have to follow.
    tvAnswer: () =>
      pick(
        "Abre un título y elige «Añadir a favoritos». Lo encontrarás en Favoritos, en el menú de la izquierda, junto a lo que ya has empezado a ver.",
        "Open a title and choose “Add to favorites”. You find it under Favorites in the menu on the left, next to what you have begun to watch.",
      ),
  },
  {
    id: "library",
    icon: VideoLibraryIcon,
    title: () => pick("Descargas y medios propios", "Downloads and your own media"),
    answer: () =>
      pick(
        "La biblioteca reúne tus descargas y los videos de este dispositivo.",
        "The library brings together your downloads and the videos on this device.",
      ),
    tourTarget: "library",
    action: "libraryTab",
    tvAnswer: null,
  },
  {
    id: "settings",
    icon: SettingsIcon,
    title: () => pick("Tema, idioma y reproducción", "Theme, language and playback"),
    answer: () =>
      pick(
        "En la configuración eliges los colores, el idioma y cómo se reproducen los videos.",
        "In the settings you choose the colours, the language and how videos play.",
      ),
    tourTarget: "settings",
    action: "settingsTab",
    tvAnswer: () =>
      pick(
        "En Configuración, en el menú de la izquierda, eliges los colores, el idioma y cómo se reproducen los videos.",
        "Under Settings in the menu on the left you choose the colours, the language and how videos play.",
      ),
  },
  {
    id: "tour",
    icon: TourIcon,
    // Without a target the tour finds no step for this topic, so it doesn't offer to repeat itself
    // while it runs.
    title: () => pick("Repetir el recorrido", "See the tour again"),
    answer: () =>
      pick("El recorrido te enseña otra vez los controles principales.", "The tour shows you the main controls again."),
    tourTarget: null,
    action: "replayTour",
    tvAnswer: null,
  },
];
