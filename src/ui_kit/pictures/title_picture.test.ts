/*
 * Checks that a poster path wins and comes without headers, while an empty or null path falls back
 * to the item's own picture with its headers.
 */
import { expect, test } from "vitest";
import { ItemBox } from "../../shared/messages/index.ts";
import { titlePicture } from "./title_picture.ts";

const headersImg = new Map([["Referer", "https://site.example"]]);
const own = { src: "https://site.example/a.jpg", headers: headersImg };
const item = {
  ...ItemBox.make({ id: "a", title: "A", type: "movie", updatedAt: 0, idProvPairsSlug: "{}" }),
  headersImg,
};

// With both empty, `src` becomes null but the headers stay.
test.each([
  ["/poster.jpg", own.src, { src: "/poster.jpg" }],
  ["", own.src, own],
  [null, own.src, own],
  ["", "", { src: null, headers: headersImg }],
])("The poster path %j and the picture %j", (path, imageUrl, picture) => {
  expect(titlePicture({ ...item, imageUrl }, null, path)).toEqual(picture);
});
