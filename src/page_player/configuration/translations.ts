/** The player's own texts. What a language lacks is in English. */
export interface TarvixTranslations {
  /**
   * The key under which translationsForLocale finds the set. It has to be the lower-case language
   * part alone: "es", not "ES" or "es-MX", or no lookup would reach it.
   */
  readonly languageCode: string;
  readonly playbackErrorText: string;
  readonly noneText: string;
  readonly defaultText: string;
  readonly retryText: string;
  readonly liveText: string;
  readonly nextVideoInText: string;
  readonly playbackSpeedText: string;
  readonly subtitlesText: string;
  readonly qualityText: string;
  readonly audioText: string;
  readonly openSubtitleFileText: string;
  readonly loadSubtitleFromUrlText: string;
  readonly subtitleUrlHintText: string;
  readonly loadText: string;
  readonly downloadingSubtitleText: string;
  readonly chooseSubtitleFromZipText: string;
  readonly subtitleOpenFailedText: string;
  readonly noValidSubtitlesText: string;
  readonly sizeText: string;
  readonly colorText: string;
  readonly synchronizationText: string;
  readonly videoScalingText: string;
  readonly openMediaText: string;
  readonly openMediaHintText: string;
  readonly browseText: string;
  readonly playText: string;
  readonly autoText: string;
}

/**
 * The complete set, which also serves languages that have none. Other sets spread it, so it has to
 * stand above them: a const can't be read before its own line has run. A new field of the
 * interface needs its text here, and the sets that spread this one then have it without a change.
 */
const english: TarvixTranslations = {
  languageCode: "en",
  playbackErrorText: "Video can't be played",
  noneText: "None",
  defaultText: "Default",
  retryText: "Retry",
  liveText: "LIVE",
  nextVideoInText: "Next video in",
  playbackSpeedText: "Playback speed",
  subtitlesText: "Subtitles",
  qualityText: "Quality",
  audioText: "Audio",
  openSubtitleFileText: "Open subtitle or ZIP file",
  loadSubtitleFromUrlText: "Load subtitle from URL",
  subtitleUrlHintText: "Subtitle or ZIP URL",
  loadText: "Load",
  downloadingSubtitleText: "Downloading subtitle…",
  chooseSubtitleFromZipText: "Choose a subtitle from the ZIP",
  subtitleOpenFailedText: "Couldn't open the subtitle",
  noValidSubtitlesText: "No valid subtitles were found.",
  sizeText: "Size",
  colorText: "Color",
  synchronizationText: "Synchronization",
  videoScalingText: "Video scaling",
  openMediaText: "Open media",
  openMediaHintText: "URL, magnet or local media path",
  browseText: "Browse",
  playText: "Play",
  autoText: "Auto",
};

/**
 * Written out in full, without the English set beneath it. A field that is added to the interface
 * and forgotten here is therefore a compile error, not an English text among Spanish ones.
 */
const spanish: TarvixTranslations = {
  languageCode: "es",
  playbackErrorText: "No se puede reproducir el video",
  noneText: "Ninguno",
  defaultText: "Por defecto",
  retryText: "Reintentar",
  liveText: "EN DIRECTO",
  nextVideoInText: "Siguiente video en",
  playbackSpeedText: "Velocidad",
  subtitlesText: "Subtítulos",
  qualityText: "Calidad",
  audioText: "Audio",
  openSubtitleFileText: "Elegir subtítulo o ZIP del dispositivo",
  loadSubtitleFromUrlText: "Cargar subtítulo desde URL",
  subtitleUrlHintText: "URL del subtítulo o archivo ZIP",
  loadText: "Cargar",
  downloadingSubtitleText: "Descargando subtítulo…",
  chooseSubtitleFromZipText: "Elige un subtítulo del ZIP",
  subtitleOpenFailedText: "No se pudo abrir el subtítulo",
  noValidSubtitlesText: "No se encontraron subtítulos válidos.",
  sizeText: "Tamaño",
  colorText: "Color",
  synchronizationText: "Sincronización",
  videoScalingText: "Escala de video",
  openMediaText: "Abrir contenido",
  openMediaHintText: "URL, magnet o ruta de archivo local",
  browseText: "Explorar",
  playText: "Reproducir",
  autoText: "Automática",
};

/**
 * The spread has to come first, since later properties replace earlier ones. What isn't named
 * below stays English: loadText, for example, is "Load" here too. The language code must be among
 * the replaced ones; left as "en", this set would take the place of the English one in the map.
 */
const vietnamese: TarvixTranslations = {
  ...english,
  languageCode: "vi",
  playbackErrorText: "Video không thể phát bây giờ",
  noneText: "Không có",
  defaultText: "Mặc định",
  retryText: "Thử lại ngay",
  liveText: "Trực tiếp",
  nextVideoInText: "Video tiếp theo",
  playbackSpeedText: "Tốc độ phát",
  subtitlesText: "Phụ đề",
  qualityText: "Chất lượng",
  audioText: "Âm thanh",
  autoText: "Tự động",
};

/**
 * The texts for opening media and loading subtitle files come from the English set, as do those
 * for size, color, synchronization and scaling.
 */
const turkish: TarvixTranslations = {
  ...english,
  languageCode: "tr",
  playbackErrorText: "Video oynatılamıyor",
  noneText: "Hiçbiri",
  defaultText: "Varsayılan",
  retryText: "Tekrar Dene",
  liveText: "CANLI",
  nextVideoInText: "Sonraki video oynatılmadan",
  playbackSpeedText: "Oynatma hızı",
  subtitlesText: "Altyazı",
  qualityText: "Kalite",
  audioText: "Ses",
  autoText: "Otomatik",
};

/**
 * A further text is translated by adding its field below the spread; the compiler doesn't report
 * those that still come from English.
 */
const hindi: TarvixTranslations = {
  ...english,
  languageCode: "hi",
  playbackErrorText: "वीडियो नहीं चलाया जा सकता",
  noneText: "कोई नहीं",
  defaultText: "चूक",
  retryText: "पुनः प्रयास करें",
  liveText: "लाइव",
  nextVideoInText: "में अगला वीडियो",
  playbackSpeedText: "प्लेबैक की गति",
  subtitlesText: "उपशीर्षक",
  qualityText: "गुणवत्ता",
  audioText: "ऑडियो",
  autoText: "ऑटो",
};

/**
 * One set for the whole language: "zh-CN" and "zh-Hant-TW" are both cut down to "zh" and end here.
 */
const chinese: TarvixTranslations = {
  ...english,
  languageCode: "zh",
  playbackErrorText: "无法播放视频",
  noneText: "没有",
  defaultText: "默认",
  retryText: "重試",
  liveText: "直播",
  nextVideoInText: "下一部影片",
  playbackSpeedText: "播放速度",
  subtitlesText: "字幕",
  qualityText: "质量",
  audioText: "音訊",
  autoText: "汽車",
};

/**
 * The text for live streams is the same as in English, but stated here, so a change of the English
 * one doesn't reach it.
 */
const polish: TarvixTranslations = {
  ...english,
  languageCode: "pl",
  playbackErrorText: "Video nie może zostać odtworzone",
  noneText: "Brak",
  defaultText: "Domyślne",
  retryText: "Spróbuj ponownie",
  liveText: "LIVE",
  nextVideoInText: "Następne video za",
  playbackSpeedText: "Szybkość odtwarzania",
  subtitlesText: "Napisy",
  qualityText: "Jakość",
  audioText: "Dźwięk",
  autoText: "Automatycznie",
};

/**
 * Built once, when the module loads. If two sets had the same language code, the later one in the
 * list would win. A new set has to be entered in this list to be found.
 */
const translations = new Map(
  [english, spanish, vietnamese, turkish, hindi, chinese, polish].map((texts) => [texts.languageCode, texts]),
);

/** By the language of a tag such as "es-MX"; English for languages without a set. */
export function translationsForLocale(locale: string | null): TarvixTranslations {
  // Takes what stands before the first hyphen or underscore: "es-MX" and "ES_mx" both give "es",
  // and "pt-BR" gives "pt", for which there is no set. A null locale finds none either, so both of
  // these end in English.
  const [language = ""] = (locale ?? "").toLowerCase().split(/[-_]/);
  return translations.get(language) ?? english;
}
