import { bindRoute } from "../../navigation/route_binding.tsx";
import type { ItemBox } from "../../shared/messages/index.ts";
import { TitleDetailsController } from "./title_details_controller.ts";

/** What the parts of a title's page are given. */
export interface TitleDetailsProps {
  readonly details: TitleDetailsController;
}

/** The route's argument is the title as its opener knows it. */
export const TitleDetailsBinding = bindRoute(({ arguments: item, isFront }) =>
  isTitle(item) ? new TitleDetailsController({ item, isFront }) : null,
);

function isTitle(value: unknown): value is ItemBox {
  const item = value as Partial<ItemBox> | null;
  return typeof item?.id === "string" && typeof item.title === "string" && typeof item.idProvPairsSlug === "string";
}
