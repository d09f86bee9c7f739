import { type AppLocale, appStrings } from "../texts/app_localizations.ts";

/** Of names that stand in the other language; the rest read the same in both. */
const translations: Readonly<Record<AppLocale, Readonly<Record<string, string>>>> = {
  es: {
    Neon: "Neón",
    Sunset: "Atardecer",
    Emerald: "Esmeralda",
    Ocean: "Océano",
    Crimson: "Carmesí",
    Indigo: "Índigo",
    Sky: "Cielo",
    Lagoon: "Laguna",
    Forest: "Bosque",
    Olive: "Oliva",
    Honey: "Miel",
    Amber: "Ámbar",
    Terracotta: "Terracota",
    Cherry: "Cereza",
    Orchid: "Orquídea",
    Lavender: "Lavanda",
    Sand: "Arena",
    Slate: "Pizarra",
    Silver: "Plata",
  },
  en: {
    Ultravioleta: "Ultraviolet",
    Rosa: "Rose",
    Dorado: "Gold",
    Grafito: "Graphite",
    "Día de Muertos": "Day of the Dead",
    Navidad: "Christmas",
    "Año Nuevo": "New Year",
    "San Valentín": "Valentine's Day",
  },
};

/** The name of a preset or colour scheme in the language in force. */
export function lookName(name: string): string {
  return translations[appStrings().languageCode][name] ?? name;
}
