/*
 * Turns a credit and, once loaded, the person into the labelled rows of the facts' card.
 * `personFacts` lists the candidates in a fixed order, the helpers answer null for what isn't
 * known, and those rows are dropped at the end. The credit alone is enough for the first rows; the
 * others need the person. Ages are counted against a `now` that the caller may pass in, so the
 * result can be repeated.
 */
import { inNameLanguage } from "../../shared/items/index.ts";
import type { Cast, Department, People } from "../../shared/messages/index.ts";
import {
  BirthdayIcon,
  formatDate,
  type Icon,
  MemorialIcon,
  PersonIcon,
  PlaceIcon,
  PopularityIcon,
  pick,
  RoleIcon,
  ZodiacIcon,
} from "../../ui_kit/index.ts";
import { catalogueTerm } from "../catalogue_terms.ts";
import { isoDate } from "../iso_date.ts";

/**
 * The view uses `label` as the row's key, so no two facts of one list may share a label.
 */
export interface PersonFact {
  readonly icon: Icon;
  readonly label: string;
  readonly value: string;
}

/** What is known from the credit alone comes first, so that the rest can follow below it. */
export function personFacts(cast: Cast, person: People | null, now = new Date()): PersonFact[] {
  // Null means unknown. Without a person, `person &&` gives that null by itself. Popularity keeps
  // one decimal: 12.34 becomes "12.3".
  const rows: [icon: Icon, label: string, value: string | null][] = [
    [RoleIcon, roleLabel(cast), roleValue(cast, person)],
    [PopularityIcon, pick("Popularidad", "Popularity"), cast.popularity.toFixed(1)],
    [PlaceIcon, pick("Lugar de nacimiento", "Place of birth"), person?.placeOfBirth?.trim() || null],
    [BirthdayIcon, pick("Fecha de nacimiento", "Born"), person && bornText(person, now)],
    [MemorialIcon, pick("Fecha de fallecimiento", "Died"), person && diedText(person, now)],
    [PersonIcon, pick("Sexo", "Gender"), person && genderLabel(person.gender)],
    [ZodiacIcon, pick("Signo zodiacal", "Zodiac sign"), zodiacSign(isoDate(person?.birthday))],
  ];
  // Only null drops a row; a helper that gave an empty text would leave a label with nothing
  // beside it.
  return rows.flatMap(([icon, label, value]) => (value === null ? [] : [{ icon, label, value }]));
}

/**
 * Makes the same test as the first choice in `roleValue`, so that "Role" stands beside a character
 * and "Job" beside everything else. Change the two together.
 */
function roleLabel(cast: Cast): string {
  return cast.character?.trim() ? pick("Papel", "Role") : pick("Trabajo", "Job");
}

/**
 * The most particular source wins: the character, the job, the credit's department, then the
 * person's. Blank texts fall through to the next. A credit with a blank job and the department
 * "unknown", for a person known for "Acting", gives the name of the acting department.
 */
function roleValue(cast: Cast, person: People | null): string | null {
  const department = cast.knownForDepartment;
  return (
    cast.character?.trim() ||
    (cast.job?.trim() && catalogueTerm(cast.job.trim())) ||
    (department && department !== "unknown" ? departmentLabel(department) : null) ||
    departmentTextLabel(person?.knownForDepartment?.trim() ?? "") ||
    null
  );
}

function departmentLabel(department: Department): string {
  const [spanish, english] = departmentNames[department];
  return pick(spanish, english);
}

/**
 * The `Record` type demands a name for each `Department`, so a new one without a name doesn't
 * compile. `roleValue` passes over "unknown" before it looks here.
 */
const departmentNames: Readonly<Record<Department, readonly [spanish: string, english: string]>> = {
  acting: ["Interpretación", "Acting"],
  sound: ["Sonido", "Sound"],
  production: ["Producción", "Production"],
  writing: ["Guion", "Writing"],
  camera: ["Cámara", "Camera"],
  art: ["Arte", "Art"],
  costumeMakeUp: ["Vestuario y maquillaje", "Costume and makeup"],
  directing: ["Dirección", "Direction"],
  visualEffects: ["Efectos visuales", "Visual effects"],
  crew: ["Equipo técnico", "Crew"],
  editing: ["Edición", "Editing"],
  unknown: ["Sin especificar", "Unspecified"],
};

/**
 * The keys must be in lower case, because the text is lowered before the lookup.
 */
const departmentsByText = new Map<string, Department>([
  ["acting", "acting"],
  ["directing", "directing"],
  ["writing", "writing"],
  ["production", "production"],
  ["sound", "sound"],
  ["camera", "camera"],
  ["art", "art"],
  ["editing", "editing"],
  ["visual effects", "visualEffects"],
  ["costume & make-up", "costumeMakeUp"],
]);

/** Departments without a name of their own keep the text. */
function departmentTextLabel(text: string): string {
  const department = departmentsByText.get(text.toLowerCase());
  return department ? departmentLabel(department) : text;
}

/** Whole years, never below 0. */
function yearsBetween(from: Date, to: Date): number {
  // Whole months first, less one when the day of the month isn't reached yet. From 15 May 1980 to
  // 14 May 2020 that is 480 − 1 = 479 months, so 39 years; a day later it is 480, so 40.
  const months = (to.getFullYear() - from.getFullYear()) * 12 + to.getMonth() - from.getMonth();
  return Math.max(0, Math.floor((to.getDate() < from.getDate() ? months - 1 : months) / 12));
}

function bornText(person: People, now: Date): string | null {
  const birthday = isoDate(person.birthday);
  if (!birthday) return null;
  const date = formatDate(birthday, "dd/MM/yyyy");
  // For someone who has died, the age today would mislead; `diedText` gives the age at death
  // instead.
  if (isoDate(person.deathday)) return date;
  return `${date} (${yearsBetween(birthday, now)} ${pick("años", "years old")})`;
}

function diedText(person: People, now: Date): string | null {
  const deathday = isoDate(person.deathday);
  if (!deathday) return null;
  const date = formatDate(deathday, "dd/MM/yyyy");
  const birthday = isoDate(person.birthday);
  // Without a birthday there is no age to tell, so the date stands alone.
  if (!birthday) return date;
  const age = yearsBetween(birthday, deathday);
  const since = yearsBetween(deathday, now);
  // Born on 1 March 1920 and died on 1 February 2000, seen on 10 February 2010: 959 months make 79
  // years, and 120 months make 10 years since.
  return `${date} (${pick(`a los ${age} años, hace ${since} años`, `at ${age} years old, ${since} years ago`)})`;
}

/**
 * Any other number, or null, leaves the row out.
 */
function genderLabel(gender: number | null): string | null {
  if (gender === 1) return pick("Femenino", "Female");
  if (gender === 2) return pick("Masculino", "Male");
  if (gender === 3) return pick("No binario", "Non-binary");
  return null;
}

/** By the last day of each sign, as month × 100 + day. */
const signs: readonly (readonly [lastDay: number, spanish: string, english: string])[] = [
  [119, "Capricornio", "Capricorn"],
  [218, "Acuario", "Aquarius"],
  [320, "Piscis", "Pisces"],
  [419, "Aries", "Aries"],
  [520, "Tauro", "Taurus"],
  [620, "Géminis", "Gemini"],
  [722, "Cáncer", "Cancer"],
  [822, "Leo", "Leo"],
  [922, "Virgo", "Virgo"],
  [1022, "Libra", "Libra"],
  [1121, "Escorpio", "Scorpio"],
  [1221, "Sagitario", "Sagittarius"],
];

function zodiacSign(birthday: Date | null): string | null {
  if (!birthday) return null;
  // `getMonth` counts from 0, hence the + 1. 21 March gives 321, which is past 320, so Aries.
  const day = (birthday.getMonth() + 1) * 100 + birthday.getDate();
  // Takes the first sign whose last day isn't passed, so the table must stay in ascending order.
  // 25 December gives 1225, beyond the last entry, and goes back to Capricorn, which runs over the
  // turn of the year.
  const [, spanish, english] = signs.find(([lastDay]) => day <= lastDay) ?? signs[0]!;
  return inNameLanguage(spanish, english);
}
