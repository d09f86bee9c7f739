/*
 * Draws a person as an SVG portrait made of fixed outlines, with colours, hair, beard, glasses and
 * jaw chosen by seeded random numbers. portraitMarkup first has faceOf settle the lasting traits
 * from the name, then sets up a canvas with a second generator seeded by name and variant. The
 * part functions turn those traits into markup strings, which are stacked from back to front, so
 * their order decides what covers what. Both generators keep state: moving, adding or dropping a
 * draw changes the ones after it, and with them existing portraits.
 */
import type { Person } from "../catalogue/people.ts";
import { type Random, randomFrom } from "../catalogue/random.ts";
import { brightness, mix } from "./colour.ts";
import { Canvas, circle, finished, n, palettes, path } from "./design.ts";

/**
 * Indexed by complexion minus one, so a complexion has to lie between 1 and 6.
 */
const skins = ["#f6d3bd", "#eebd9c", "#dca27c", "#c08458", "#96603d", "#6b4229"];
const hairs = {
  fair: ["#c99a55", "#8a5a33", "#a8502c", "#4a3022"],
  dark: ["#2a1c18", "#1b1517", "#4b2f22", "#33211d"],
  grey: ["#c9c7c6", "#9b9897", "#e6e3de"],
};

type Face = {
  skin: string;
  shade: string;
  hair: string;
  dark: string;
  female: boolean;
  old: boolean;
  /**
   * Picks the hairdo; the same number means different shapes for women and for the others.
   */
  style: number;
  /**
   * 0 is none, 1 a short translucent beard, 2 a full one and 3 a moustache alone.
   */
  beard: number;
  glasses: boolean;
  /**
   * Added to the base of 112 that headShape and beardOf share. It runs from about -16 to 6 for
   * women and from 2 to 24 for the rest.
   */
  jaw: number;
  /**
   * Passed on with its state, so features continues the sequence where faceOf stopped.
   */
  random: Random;
};

/**
 * The seed is the name without the variant, which gives a person the same features in all their
 * portraits.
 */
function faceOf(person: Person): Face {
  const random = randomFrom(`face ${person.name}`);
  // Measured against a fixed year, so a portrait does not age with the calendar. The birth date
  // has to begin with its four-digit year.
  const age = 2026 - Number(person.born.slice(0, 4));
  const skin = skins[person.complexion - 1]!;
  // The draw happens just for ages 55 to 62, as the conditions short-circuit: at 58 there is an
  // even chance of grey, at 63 grey is certain and no number is used up.
  const tones =
    age > 62 || (age > 54 && random.next() < 0.5) ? hairs.grey : person.complexion === 1 ? hairs.fair : hairs.dark;
  const female = person.gender === 1;
  return {
    skin,
    shade: mix(skin, "#5a1f2a", 0.24),
    hair: random.pick(tones),
    dark: mix(skin, "#1c0f14", 0.84),
    female,
    old: age > 58,
    style: random.integer(0, female ? 5 : 4),
    beard: female || age < 24 ? 0 : random.pick([0, 0, 1, 2, 3]),
    glasses: random.next() < (age > 50 ? 0.45 : 0.2),
    jaw: random.between(-10, 12) + (female ? -6 : 12),
    random,
  };
}

/**
 * The middle line, the crown and the chin, in the coordinates of the 1000 by 1500 canvas. Many
 * outlines below have these places written in as plain numbers, so changing them here alone would
 * pull the head away from the hair.
 */
const [x, top, chin] = [500, 392, 838];

/**
 * Only the lower half follows the jaw; temples and crown stay put, so the hair fits any head. With
 * a jaw of 10, j is 122 and the corners of the jaw lie at 500 ± 104.
 */
function headShape({ jaw }: Face): string {
  const j = 112 + jaw;
  return `M${x - 166} 560C${x - 170} 440 ${x - 100} ${top} ${x} ${top}S${x + 170} 440 ${x + 166} 560C${x + 166} 660 ${x + j + 24} 740 ${x + j - 18} 786C${x + 60} ${chin + 4} ${x + 34} ${chin} ${x} ${chin}S${x - 60} ${chin + 4} ${x - j + 18} 786C${x - j - 24} 740 ${x - 166} 660 ${x - 166} 560Z`;
}

/** What hangs behind the head. */
function hairBehind(face: Face): string {
  const tone = mix(face.hair, "#000000", 0.28);
  if (!face.female) return "";
  // The number has to mean the same hairdo here and in hairInFront, since the two halves are drawn
  // separately with the head between them.
  switch (face.style) {
    case 0:
      return path(
        "M500 336C310 330 282 480 290 640C296 790 250 900 262 1010C340 1060 660 1060 738 1010C750 900 704 790 710 640C718 480 690 330 500 336Z",
        tone,
      );
    case 1:
      return path(
        "M500 340C320 336 296 470 300 600C304 700 292 770 312 830C400 850 600 850 688 830C708 770 696 700 700 600C704 470 680 336 500 340Z",
        tone,
      );
    case 2:
      // A bun on top of the head. The ring in the darker tone sets it off from the front hair,
      // which has the same colour.
      return circle(500, 338, 84, face.hair) + circle(500, 338, 84, "none", `stroke="${tone}" stroke-width="7"`);
    case 3: {
      const curls = [
        [318, 520],
        [290, 610],
        [304, 700],
        [340, 780],
        [682, 520],
        [710, 610],
        [696, 700],
        [660, 780],
        [350, 430],
        [650, 430],
        [420, 366],
        [580, 366],
        [500, 344],
      ];
      // Radii cycle through 78, 86 and 94 while two tones alternate, so that neighbouring curls
      // stay distinguishable.
      return curls
        .map(([cx, cy], i) => circle(cx!, cy!, 78 + (i % 3) * 8, i % 2 ? tone : mix(tone, face.hair, 0.35)))
        .join("");
    }
    case 4:
      return path(
        "M640 440C760 470 770 640 730 800C716 880 740 930 720 990C680 960 650 860 660 760C668 650 640 560 600 500Z",
        tone,
      );
    default:
      return path(
        "M500 344C330 340 306 470 312 590C314 660 318 700 336 730H664C682 700 686 660 688 590C694 470 670 340 500 344Z",
        tone,
      );
  }
}

function hairInFront(face: Face): string {
  const { hair, female, style } = face;
  const shine = mix(hair, "#ffffff", 0.2);
  const strand = (d: string) =>
    path(d, "none", `stroke="${shine}" stroke-width="7" stroke-linecap="round" opacity="0.5"`);
  if (female) {
    if (style === 0)
      return (
        path(
          "M500 352C350 346 302 470 322 640C344 560 380 500 470 424C520 500 640 520 676 640C700 470 650 346 500 352Z",
          hair,
        ) + strand("M420 392C370 430 350 480 342 530M590 392C630 420 652 470 660 520")
      );
    if (style === 1)
      return (
        path(
          "M500 350C340 348 306 470 316 690C340 640 340 570 352 516H648C660 570 660 640 684 690C694 470 660 348 500 350Z",
          hair,
        ) +
        path("M346 452C400 410 600 410 654 452V530Q500 506 346 530Z", hair) +
        strand("M400 440V508M470 430V502M540 430V502M610 440V508")
      );
    if (style === 2)
      return (
        path(
          "M500 364C370 360 322 450 328 580C350 520 380 470 500 440C620 470 650 520 672 580C678 450 630 360 500 364Z",
          hair,
        ) + strand("M500 376C440 396 390 430 362 480M500 376C560 396 610 430 638 480")
      );
    if (style === 3)
      return [
        [352, 480],
        [390, 424],
        [446, 394],
        [506, 386],
        [566, 396],
        [618, 428],
        [652, 484],
      ]
        .map(([cx, cy], i) => circle(cx!, cy!, 48 + (i % 2) * 8, i % 2 ? hair : mix(hair, "#ffffff", 0.06)))
        .join("");
    if (style === 4)
      return (
        path(
          "M500 356C356 352 310 460 326 600C350 500 440 470 600 430C640 470 664 530 674 600C690 460 640 352 500 356Z",
          hair,
        ) + strand("M590 408C480 424 400 450 356 506")
      );
    return (
      path(
        "M500 352C360 346 304 450 322 610C340 620 346 560 360 520C460 520 580 480 620 430C650 470 660 560 678 610C696 450 640 346 500 352Z",
        hair,
      ) + strand("M600 410C540 470 440 494 370 496")
    );
  }
  // An unfinished outline from the crown down the left temple. Styles 0 and 1 append their own
  // fringe and close it, so it has to end without a Z.
  const side = "M500 354C360 350 316 440 328 590C342 590 346 540 352 510";
  if (style === 0)
    return (
      path(`${side}C400 470 580 480 640 440C652 500 656 560 672 590C684 440 640 350 500 354Z`, hair) +
      strand("M620 410C540 450 450 440 380 470")
    );
  if (style === 1)
    return path(
      `${side}C380 440 440 420 500 420S620 440 648 510C654 540 658 590 672 590C684 440 640 350 500 354Z`,
      hair,
    );
  if (style === 2)
    return (
      path(
        "M330 590C310 430 350 330 470 330C560 300 690 350 676 470C682 510 676 560 670 590C656 560 652 520 640 486C560 500 440 490 380 440C360 490 346 540 330 590Z",
        hair,
      ) + strand("M400 420C470 466 560 470 640 450M440 380C500 410 580 416 644 400")
    );
  // Two patches at the temples alone, which leaves the crown bare.
  if (style === 3)
    return path(
      "M332 610C318 560 322 510 334 478C344 510 346 560 348 606ZM668 610C682 560 678 510 666 478C656 510 654 560 652 606Z",
      hair,
      'opacity="0.9"',
    );
  return [
    [346, 500],
    [376, 440],
    [430, 402],
    [494, 388],
    [558, 398],
    [616, 430],
    [652, 494],
  ]
    .map(([cx, cy], i) => circle(cx!, cy!, 42 + (i % 2) * 7, i % 2 ? hair : mix(hair, "#ffffff", 0.07)))
    .join("");
}

function beardOf(face: Face): string {
  const { hair, skin, beard, jaw } = face;
  if (beard === 0) return "";
  // The same sum as in headShape, so the beard follows the jaw. Its edge lies slightly outside the
  // head, 22 below the chin for instance; a change to the head's curve needs one here too.
  const j = 112 + jaw;
  if (beard === 3)
    return path(
      "M430 716C450 690 486 694 500 706C514 694 550 690 570 716C550 726 520 724 500 720C480 724 450 726 430 716Z",
      hair,
    );
  // The short beard is blended over halfway towards the skin and also drawn translucent, so it
  // reads as a shadow.
  const tone = beard === 1 ? mix(hair, skin, 0.55) : hair;
  return path(
    `M${x - 164} 600C${x - 150} 670 ${x - 110} 700 ${x - 66} 702C${x - 40} 686 ${x + 40} 686 ${x + 66} 702C${x + 110} 700 ${x + 150} 670 ${x + 164} 600C${x + 166} 680 ${x + j + 28} 750 ${x + j - 12} 796C${x + 60} ${chin + 22} ${x - 60} ${chin + 22} ${x - j + 12} 796C${x - j - 28} 750 ${x - 166} 680 ${x - 164} 600Z`,
    tone,
    beard === 1 ? 'opacity="0.75"' : "",
  );
}

function features(face: Face): string {
  const { dark, shade, hair, female, random, old } = face;
  // Light hair is darkened more than dark hair, as pale brows would hardly show against the skin.
  const brow = mix(hair, "#1a1012", brightness(hair) > 0.5 ? 0.35 : 0.2);
  const thick = female ? 9 : 15;
  const eyes = random.pick(["#4a2c1c", "#2f2320", "#3d5a66", "#4d6141"]);
  // Only women use up a draw here, so the smile that follows takes a later number of the sequence
  // for them.
  const lip = female ? mix(face.skin, "#b0303f", random.between(0.4, 0.7)) : mix(face.skin, "#8e3b3b", 0.42);
  const smile = random.between(4, 20);
  // Stacked from the white through iris, pupil and highlight to the upper lid, whose stroke covers
  // the top edge of the iris.
  const eye = (cx: number) =>
    path(`M${cx - 33} 592Q${cx} ${female ? 562 : 568} ${cx + 33} 592Q${cx} 610 ${cx - 33} 592Z`, "#fdf8f4") +
    circle(cx, 588, 14.5, eyes) +
    circle(cx, 588, 7, "#140c0e") +
    circle(cx + 5, 583, 4, "#ffffff") +
    path(
      `M${cx - 35} 592Q${cx} ${female ? 558 : 565} ${cx + 35} 592`,
      "none",
      `stroke="${dark}" stroke-width="${female ? 8 : 5.5}" stroke-linecap="round"`,
    );
  const lines = old
    ? path(
        "M398 628Q420 640 440 634M560 634Q580 640 602 628M410 700Q404 724 414 744M590 700Q596 724 586 744",
        "none",
        `stroke="${shade}" stroke-width="5" stroke-linecap="round" opacity="0.7"`,
      )
    : "";
  // The lenses are centred on 423 and 577, matching the eyes at 424 and 576.
  const glasses = face.glasses
    ? `<g fill="#ffffff" fill-opacity="0.14" stroke="${mix(dark, "#000000", 0.4)}" stroke-width="9"><rect x="370" y="544" width="106" height="88" rx="38"/><rect x="524" y="544" width="106" height="88" rx="38"/><path d="M476 578Q500 566 524 578M370 574L338 564M630 574L662 564" fill="none"/></g>`
    : "";
  // The beard comes before the mouth, or it would cover the lips. The glasses come last, to lie
  // over eyes and brows.
  return (
    eye(424) +
    eye(576) +
    path(
      `M382 540Q420 ${female ? 514 : 520} 464 536M536 536Q580 ${female ? 514 : 520} 618 540`,
      "none",
      `stroke="${brow}" stroke-width="${thick}" stroke-linecap="round"`,
    ) +
    path(
      "M506 590C514 630 528 654 524 668C516 682 492 682 480 674",
      "none",
      `stroke="${shade}" stroke-width="8" stroke-linecap="round"`,
    ) +
    lines +
    beardOf(face) +
    path(`M446 748Q500 ${n(736)} 554 748Q500 ${n(768 + smile)} 446 748Z`, lip) +
    path(
      `M440 746Q500 ${n(752 + smile * 0.5)} 560 746`,
      "none",
      `stroke="${mix(lip, "#2a0c12", 0.55)}" stroke-width="5" stroke-linecap="round"`,
    ) +
    glasses
  );
}

/**
 * Draws from the canvas's generator rather than the face's, so clothes change with the variant.
 */
function clothes(c: Canvas, face: Face): string {
  const p = c.colours;
  const cloth = c.random.pick([p.near, p.sky[0], p.sky[1], p.accent, mix(p.paper, p.sky[1], 0.12)]);
  const fold = mix(cloth, "#000000", 0.25);
  const body =
    "M500 930C410 940 250 966 176 1060C120 1140 100 1330 96 1500H904C900 1330 880 1140 824 1060C750 966 590 940 500 930Z";
  const kind = c.random.integer(0, 3);
  // Kept apart from the body because each kind of collar needs it at another depth: over the shirt
  // of the open jacket, but under the body for the high collar.
  const neck =
    path("M418 760V930C418 990 582 990 582 930V760Z", face.skin) +
    path("M418 800C450 860 540 872 582 820V880C540 920 460 912 418 850Z", face.shade, 'opacity="0.75"');
  const base =
    path(body, cloth) +
    path(
      "M250 1150Q240 1320 262 1500H96C100 1330 120 1140 176 1060ZM750 1150Q760 1320 738 1500H904C900 1330 880 1140 824 1060Z",
      fold,
      'opacity="0.5"',
    );
  const shirt = mix(p.paper, "#ffffff", 0.4);
  if (kind === 0)
    return (
      base +
      path("M396 930L500 1230L604 930Q500 990 396 930Z", shirt) +
      neck +
      path(
        "M396 926L330 990L420 1090L500 1240L440 1500H560L500 1240L580 1090L670 990L604 926L500 1236Z",
        mix(cloth, "#ffffff", 0.1),
      )
    );
  if (kind === 1)
    return (
      neck +
      base +
      path("M404 900C400 960 420 1000 500 1004S600 960 596 900C590 880 410 880 404 900Z", mix(cloth, "#ffffff", 0.12))
    );
  if (kind === 2)
    return base + neck + path("M404 924Q430 1020 500 1020T596 924L622 936Q590 1056 500 1056T378 936Z", fold);
  return (
    base +
    neck +
    path("M410 900L350 952L440 1050L500 990L560 1050L650 952L590 900Q500 990 410 900Z", shirt) +
    path("M500 990V1500", "none", `stroke="${fold}" stroke-width="6"`)
  );
}

export function portraitMarkup(person: Person, variant: number): string {
  const face = faceOf(person);
  // The variant is part of this seed: palette, backdrop, clothes and tilt differ between the
  // portraits of one person while the face stays.
  const random = randomFrom(`portrait ${person.name} ${variant}`);
  // The pick is made from the list of palette names, so adding or reordering palettes changes
  // existing portraits.
  const c = new Canvas(1000, 1500, palettes[random.pick(Object.keys(palettes) as (keyof typeof palettes)[])], random);
  const p = c.colours;
  const back = random.pick([0, 1, 2]);
  const drawn = [
    c.rect(
      c.linear(
        [
          [0, mix(p.sky[1], p.sky[2], 0.4)],
          [1, p.sky[1]],
        ],
        [0, 0, 1, 1],
      ),
    ),
  ];
  if (back === 0) drawn.push(circle(500, 640, 400, p.sky[2], 'opacity="0.7"'));
  if (back === 1) drawn.push(path("M0 0H1000L0 1300Z", p.sky[2], 'opacity="0.45"'));
  if (back === 2) drawn.push(c.glow(260, 300, 900, p.glow, 0.6));
  const head = headShape(face);
  // The head's outline serves as a clip too, which keeps the shaded side and the cheeks from
  // spilling over its edge.
  const half = c.clip(path(head, "#000"));
  // Ears are 52 wide around 336 and 664, while the head's sides lie at 334 and 666. The head is
  // painted afterwards and hides the inner halves.
  const ear = (at: number) =>
    `<ellipse cx="${at}" cy="606" rx="26" ry="46" fill="${face.skin}"/><ellipse cx="${at}" cy="608" rx="12" ry="27" fill="${face.shade}" opacity="0.6"/>`;
  // Back to front: hair behind, body, ears, head, shading, features, front hair. The front hair
  // has to follow the features so that fringes fall over the brows.
  const figure = [
    hairBehind(face),
    clothes(c, face),
    ear(336),
    ear(664),
    path(head, face.skin),
    `<g clip-path="${half}">${path("M560 360C620 470 600 560 620 650C630 740 580 800 540 860H760V360Z", face.shade, 'opacity="0.34"')}${circle(404, 680, 46, "#e0574f", 'opacity="0.13"')}${circle(600, 680, 46, "#e0574f", 'opacity="0.13"')}</g>`,
    features(face),
    hairInFront(face),
  ].join("");
  const tilt = random.between(-3, 3);
  // Flips the figure by turning x into 1000 - x; the backdrop is outside this group and stays as
  // it is.
  const mirror = random.next() < 0.5 ? "translate(1000 0) scale(-1 1)" : "";
  // Transforms apply from right to left: the figure grows by 1.27 around (500, 615), which lands
  // on (500, 680), then tilts, then may be mirrored. The hem at 1500 ends up near 1804, well below
  // the canvas, so tilting does not uncover it.
  drawn.push(
    `<g transform="${mirror} rotate(${n(tilt)} 500 1100) translate(500 680) scale(1.27) translate(-500 -615)">${figure}</g>`,
  );
  return finished(c, drawn.join(""));
}
