/*
 * Lists the numeric settings by group and draws a group as labelled text fields. The fields show
 * and change the texts that PlayerSettings holds, not the numbers, so half-typed input stays as it
 * is until it is converted elsewhere. An entry names its part and its option, and that pair finds
 * the text to show and the one to replace.
 */
import { pick, TextField } from "../../../ui_kit/index.ts";
import type { PlayerSettings } from "./player_settings.ts";
import type { SettingsTexts } from "./settings_texts.ts";

/**
 * P ties the name to the texts of its part, so an option from another group doesn't compile.
 */
interface NumberField<P extends keyof SettingsTexts> {
  readonly part: P;
  readonly name: keyof SettingsTexts[P] & string;
  /**
   * A function, so that the language is picked when the field is drawn and not when the module
   * loads.
   */
  readonly label: () => string;
}

export const freeSpaceFields: readonly NumberField<"torrent">[] = [
  {
    part: "torrent",
    name: "minFreeSpace",
    label: () => pick("Conservar libre como mínimo", "Keep at least this space free"),
  },
];

export const downloadFields: readonly NumberField<"torrentDownloads">[] = [
  { part: "torrentDownloads", name: "maxCache", label: () => pick("Caché de tarea activa", "Active task cache") },
  {
    part: "torrentDownloads",
    name: "maxTotalCache",
    label: () => pick("Caché total de descargas", "Total download cache"),
  },
  {
    part: "torrentDownloads",
    name: "minFreeSpace",
    label: () => pick("Espacio libre reservado", "Reserved free space"),
  },
  {
    part: "torrentDownloads",
    name: "initialBuffer",
    label: () => pick("Preparación inicial por archivo", "Initial preparation per file"),
  },
  { part: "torrentDownloads", name: "lookAhead", label: () => pick("Lectura adelantada", "Download look ahead") },
];

export const cacheFields: readonly NumberField<"torrent">[] = [
  { part: "torrent", name: "maxCache", label: () => pick("Caché por torrent", "Cache per torrent") },
  { part: "torrent", name: "maxTotalCache", label: () => pick("Caché total", "Total cache") },
  { part: "torrent", name: "initialBuffer", label: () => pick("Búfer inicial", "Initial buffer") },
  { part: "torrent", name: "lookAhead", label: () => pick("Lectura adelantada", "Look ahead") },
  {
    part: "torrent",
    name: "engineSwitchBuffer",
    label: () => pick("Búfer al cambiar reproductor", "Engine switch buffer"),
  },
  { part: "torrent", name: "sessionRetention", label: () => pick("Retener sesión", "Session retention") },
];

interface NumberFieldsProps<P extends keyof SettingsTexts> {
  readonly settings: PlayerSettings;
  readonly fields: readonly NumberField<P>[];
}

export function NumberFields<P extends keyof SettingsTexts>({ settings, fields }: NumberFieldsProps<P>) {
  const texts = settings.texts.value;
  return (
    <div class="number-fields">
      {fields.map(({ part, name, label }) => {
        // Retention is typed in minutes and the other listed options in MiB. An option with
        // another unit needs its own case here.
        const unit = name === "sessionRetention" ? "min" : "MiB";
        // Names are unique within a list, though maxCache is in two of them, so joining lists
        // would repeat keys. The visible label is hidden from screen readers because the field's
        // own label says the same, with the unit.
        return (
          <div key={name}>
            <span aria-hidden="true">{label()}</span>
            <TextField
              kind="decimal"
              label={`${label()} (${unit})`}
              placeholder=""
              value={String(texts[part][name])}
              trailing={<span class="number-fields__unit">{unit}</span>}
              onInput={(value) => settings.type(part, { [name]: value } as Partial<SettingsTexts[P]>)}
              onSubmit={() => {}}
            />
          </div>
        );
      })}
    </div>
  );
}
