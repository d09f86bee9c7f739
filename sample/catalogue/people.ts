/*
 * Expands the compact lines of peopleData into full Person records when the module loads, and
 * writes a short bilingual biography for a person on request. Whatever a line leaves open is drawn
 * from a generator seeded with the person's name, so the results are the same on every run. The
 * department links the two halves: it is decoded from a letter while parsing and later selects the
 * middle sentences of the biography.
 */
import type { Text } from "./names.ts";
import { peopleData } from "./people_data.ts";
import { randomFrom } from "./random.ts";

export type Person = {
  id: number;
  /**
   * Seeds both the record's draws and the biography, so renaming someone also changes their
   * birthday, popularity and life story. Two people with the same name would share the same draws.
   */
  name: string;
  gender: 1 | 2;
  /**
   * Year, month and day with dashes, the last two padded to two digits. biographyOf reads the year
   * back from the first four characters, so the year must stay in front.
   */
  born: string;
  place: Text;
  department: string;
  popularity: number;
  portraits: number;
  /** 1 (fair) to 6 (dark). */
  complexion: number;
};

/**
 * A letter used in peopleData needs an entry here, and its value needs a key in middles. The
 * parser accepts any lower-case letter, so a missing entry only shows up later, when biographyOf
 * finds no sentences and throws. This table must stay above people, which reads it while the
 * module loads.
 */
const departments: Record<string, string> = {
  a: "Acting",
  d: "Directing",
  w: "Writing",
  s: "Sound",
  c: "Camera",
  p: "Production",
  e: "Editing",
  r: "Art",
};

/**
 * trim removes the line breaks around the template string, so the first person has index 0 and id
 * 301. Ids follow line order: a new line in the middle shifts the ids after it, while one at the
 * end leaves them alone.
 */
export const people: Person[] = peopleData
  .trim()
  .split("\n")
  .map((line, index) => {
    // "f Yuna Serizawa 1994 Sapporo, Japón/Sapporo, Japan a2" splits into f, the name up to the
    // four-digit year, 1994, both places, a and 2. The final digit may be absent, which gives an
    // empty string. A line that doesn't match makes exec return null, and the destructuring then
    // throws during loading.
    const [, sex, name, year, places, letter, complexion] = /^([fm]) (.+?) (\d{4}) (.+) ([a-z])(\d?)$/.exec(line)!;
    const random = randomFrom(`person ${name}`);
    // Without a slash the one spelling serves both languages: "Rosario, Argentina" becomes es and
    // en alike.
    const [es, en = es] = places!.split("/");
    const two = (value: number) => String(value).padStart(2, "0");
    // The properties draw from one sequence in the order written, so moving or inserting a draw
    // changes the values after it. Complexion comes last because it draws only when the line gives
    // no digit. Days stop at 28, which exists in every month.
    return {
      id: 301 + index,
      name: name!,
      gender: sex === "f" ? 1 : 2,
      born: `${year}-${two(random.integer(1, 12))}-${two(random.integer(1, 28))}`,
      place: { es: es!, en: en! },
      department: departments[letter!]!,
      popularity: Math.round(random.between(4, 62) * 1000) / 1000,
      portraits: random.integer(2, 4),
      complexion: Number(complexion) || random.integer(1, 3),
    };
  });

/**
 * Holds the same objects as people, so a change to a person shows in both. An unknown id gives
 * undefined.
 */
export const personById = new Map(people.map((person) => [person.id, person]));

type Sentence = [es: string, en: string];

/** "{o}" is the Spanish ending of the person's gender; "{He}" and "{his}" the English words. */
const beginnings: Sentence[] = [
  [
    "{name} nació en {place} en {year}, en una casa donde siempre había una radio encendida.",
    "{name} was born in {place} in {year}, in a house where the radio was always on.",
  ],
  [
    "Nacid{o} en {place} en {year}, {name} creció entre las butacas del cine que regentaba su abuela.",
    "Born in {place} in {year}, {name} grew up among the seats of the cinema that {his} grandmother ran.",
  ],
  [
    "{name} llegó al cine por casualidad: nació en {place} en {year} y estudió para topógraf{o}.",
    "{name} came to film by chance: born in {place} in {year}, {he} trained as a surveyor.",
  ],
  [
    "Hij{o} de un librero y una enfermera, {name} nació en {place} en {year}.",
    "The child of a bookseller and a nurse, {name} was born in {place} in {year}.",
  ],
  [
    "{name} ({place}, {year}) pasó su infancia entre dos ciudades y dos idiomas.",
    "{name} ({place}, {year}) spent {his} childhood between two cities and two languages.",
  ],
];

const middles: Record<string, Sentence[]> = {
  Acting: [
    [
      "Empezó en una compañía de teatro itinerante, donde aprendió a llenar una plaza sin micrófono.",
      "{He} began in a touring theatre company, where {he} learnt to fill a square without a microphone.",
    ],
    [
      "Debutó con un papel de una sola frase que el público sigue repitiendo.",
      "{He} made {his} debut with a single line that audiences still quote.",
    ],
    [
      "La crítica destaca su forma de escuchar: en pantalla, sus silencios también tienen texto.",
      "Critics praise the way {he} listens: on screen, even {his} silences have lines.",
    ],
    [
      "Prepara cada personaje con un cuaderno, un par de zapatos y semanas de paseo.",
      "{He} prepares each character with a notebook, a pair of shoes and weeks of walking.",
    ],
  ],
  Directing: [
    [
      "Rodó sus primeros cortos con una cámara prestada y los vecinos como reparto.",
      "{He} shot {his} first shorts with a borrowed camera and the neighbours as the cast.",
    ],
    [
      "Su cine se reconoce por la luz natural, los planos pacientes y el humor que aparece sin avisar.",
      "{His} films are known for natural light, patient shots and humour that arrives unannounced.",
    ],
  ],
  Writing: [
    [
      "Escribe a mano la primera versión de cada guion y quema la segunda.",
      "{He} writes the first draft of every script by hand and burns the second.",
    ],
  ],
  Sound: [
    [
      "Compone a partir de sonidos que graba en mercados, puertos y estaciones.",
      "{He} composes from sounds recorded in markets, harbours and stations.",
    ],
  ],
  Camera: [
    [
      "Defiende que una buena imagen es la que todavía deja sitio a quien mira.",
      "{He} holds that a good image is one that still leaves room for the viewer.",
    ],
  ],
  Production: [
    [
      "Ha levantado películas en cuatro continentes con una misma norma: que nadie cene tarde.",
      "{He} has raised films on four continents with one rule: nobody has dinner late.",
    ],
  ],
  Editing: [
    [
      "Monta de pie, de noche y con las ventanas abiertas.",
      "{He} edits standing up, at night and with the windows open.",
    ],
  ],
  Art: [
    [
      "Construye decorados que los equipos se resisten a desmontar.",
      "{He} builds sets that crews are reluctant to take down.",
    ],
  ],
};

/**
 * pick scales its draw by the list's length, so adding or removing an entry can give existing
 * people another ending, while rewording one keeps the choice. The same goes for beginnings.
 */
const endings: Sentence[] = [
  [
    "Vive cerca del mar y cultiva tomates con resultados desiguales.",
    "{He} lives near the sea and grows tomatoes with mixed results.",
  ],
  [
    "Cuando no rueda, da clases en una escuela pública de cine.",
    "Between shoots {he} teaches at a public film school.",
  ],
  [
    "Habla cuatro idiomas y asegura que sueña en un quinto.",
    "{He} speaks four languages and claims to dream in a fifth.",
  ],
  [
    "Colecciona entradas de cine: conserva la primera y la de anoche.",
    "{He} collects cinema tickets and still has the first one, and last night's.",
  ],
  [
    "En sus ratos libres restaura bicicletas antiguas y las regala.",
    "In {his} spare time {he} restores old bicycles and gives them away.",
  ],
];

/**
 * Joins one beginning, up to two middles and one ending. An actor gets four sentences, since
 * Acting has four middles to choose from; a writer gets three, since Writing has one. The separate
 * "biography" seed keeps these draws independent of those that built the record.
 */
export function biographyOf(person: Person): Text {
  const random = randomFrom(`biography ${person.name}`);
  const sentences = [
    random.pick(beginnings),
    ...random.shuffled(middles[person.department]!).slice(0, 2),
    random.pick(endings),
  ];
  const female = person.gender === 1;
  // Tags are case-sensitive, and one without a replacement here stays in the text as it is. For
  // Inés Valdemar, "Nacid{o} en {place} en {year}" becomes "Nacida en Cádiz, España en 1984". The
  // place is a parameter because its spelling depends on the language.
  const fill = (text: string, place: string) =>
    text
      .replaceAll("{name}", person.name)
      .replaceAll("{place}", place)
      .replaceAll("{year}", person.born.slice(0, 4))
      .replaceAll("{o}", female ? "a" : "o")
      .replaceAll("{He}", female ? "She" : "He")
      .replaceAll("{he}", female ? "she" : "he")
      .replaceAll("{His}", female ? "Her" : "His")
      .replaceAll("{his}", female ? "her" : "his");
  // Both languages are built from the same chosen sentences, so the two texts always match in
  // content and order.
  return {
    es: fill(sentences.map((sentence) => sentence[0]).join(" "), person.place.es),
    en: fill(sentences.map((sentence) => sentence[1]).join(" "), person.place.en),
  };
}
