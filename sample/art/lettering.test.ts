/*
 * Sets the catalogue's titles, in both languages and six faces, into one fixed box and collects
 * the blocks that stick out of it. Comparing that list with an empty one makes a failure print the
 * offending blocks.
 */
import { expect, it } from "vitest";
import { titles } from "../catalogue/titles.ts";
import { type TitleStyle, titleBlock } from "./lettering.ts";

it("keeps every title inside its box, in every face", () => {
  const box = { x: 80, y: 1000, width: 840, height: 285 };
  const faces: TitleStyle["face"][] = ["serif", "italic", "condensed", "narrow", "sans", "light"];
  const outside = titles.flatMap((title) =>
    [title.title.es, title.title.en].flatMap((text) =>
      faces
        .map((face) =>
          titleBlock(
            text,
            { face, capitals: true, tracking: 0.05, leading: 1.3, filled: face === "condensed", align: "centre" },
            box,
          ),
        )
        .filter((block) => {
          // Half a unit of slack on each side keeps floating-point rounding from counting as
          // overflow.
          const { x, y, width, height } = block.box;
          return (
            x < box.x - 0.5 ||
            y < box.y - 0.5 ||
            x + width > box.x + box.width + 0.5 ||
            y + height > box.y + box.height + 0.5
          );
        }),
    ),
  );
  expect(outside).toEqual([]);
});
