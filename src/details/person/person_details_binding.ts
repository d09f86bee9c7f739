/*
 * Turns the arguments of an opened page into a controller, or into null, and then a not-found page
 * stands in its place and nothing is requested.
 */
import { bindRoute } from "../../navigation/route_binding.tsx";
import { jsonObjectOrNone } from "../../shared/json/json_in_text.ts";
import type { Cast, Item } from "../../shared/messages/index.ts";
import { PersonDetailsController } from "./person_details_controller.ts";

/** The route's arguments: "item", the title, and "cast", the credit that was chosen. */
export const PersonDetailsBinding = bindRoute((page) => {
  const args = jsonObjectOrNone(page.arguments);
  const item = args?.item as Item | undefined;
  const cast = args?.cast as Cast | undefined;
  // The casts above check nothing at run time; an id and a name are the least that the requests
  // and the heading need.
  return typeof item?.id === "number" && typeof cast?.id === "number" && typeof cast.name === "string"
    ? new PersonDetailsController({ item, cast })
    : null;
});
