/** Of all languages that have a code of two letters too. */
const codes = `
aar abk afr aka amh ara arg asm ava ave aym aze bak bam bel ben bis bod bos bre bul cat ces cha che chu chv cor
cos cre cym dan deu div dzo ell eng epo est eus ewe fao fas fij fin fra fry ful gla gle glg glv grn guj hat hau
heb her hin hmo hrv hun hye ibo ido iii iku ile ina ind ipk isl ita jav jpn kal kan kas kat kau kaz khm kik kin
kir kom kon kor kua kur lao lat lav lim lin lit ltz lub lug mah mal mar mkd mlg mlt mon mri msa mya nau nav nbl
nde ndo nep nld nno nob nor nya oci oji ori orm oss pan pli pol por pus que roh ron run rus sag san sin slk slv
sme smo sna snd som sot spa sqi srd srp ssw sun swa swe tah tam tat tel tgk tha tir ton tsn tso tuk tur uig ukr
urd uzb ven vie vol wln wol xho yid yor zha zho zul
`;

const codeOfLanguage = new Map(
  codes
    .trim()
    .split(/\s+/)
    .map((code) => [Intl.getCanonicalLocales(code)[0]!, code]),
);

/** As MP4 files name a language: "spa" for "es-419". Null for what is no tag of a language. */
export function languageOfThreeLetters(tag: string): string | null {
  try {
    const { language } = new Intl.Locale(tag.trim().replaceAll("_", "-"));
    return codeOfLanguage.get(language) ?? (language.length === 3 ? language : null);
  } catch {
    return null;
  }
}
