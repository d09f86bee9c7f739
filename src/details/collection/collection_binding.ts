import { bindRoute } from "../../navigation/route_binding.tsx";
import type { Item } from "../../shared/messages/index.ts";
import { CollectionController } from "./collection_controller.ts";

/** The route's argument is the title whose collection is shown. */
export const CollectionBinding = bindRoute((page) => {
  const item = page.arguments as Item | null;
  return typeof item?.id === "number" ? new CollectionController(item) : null;
});
