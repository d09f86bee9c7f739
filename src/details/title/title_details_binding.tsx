/*
 * Turns a view of a title into a page that owns its controller. The page's arguments are checked
 * on the first render; a valid title yields a controller that is passed to the view and disposed
 * with the page, anything else is logged and leads to a plain "not found" page.
 */
import type { ComponentType } from "preact";
import { useEffect, useState } from "preact/hooks";
import { usePage } from "../../app/root/page_stack.tsx";
import type { PageView } from "../../navigation/index.ts";
import { log } from "../../shared/log.ts";
import type { ItemBox } from "../../shared/messages/index.ts";
import { EmptyState, MovieIcon, PageAppBar, PageScaffold, pick } from "../../ui_kit/index.ts";
import { TitleDetailsController } from "./title_details_controller.ts";

/** What both views of a title are given. */
export interface TitleDetailsProps {
  readonly details: TitleDetailsController;
}

export const TitleDetailsBinding = {
  /** Each opened page gets a controller of its own, which lives as long as the page. */
  around(View: ComponentType<TitleDetailsProps>): PageView {
    return function TitleDetailsRoute() {
      const page = usePage();
      // As a state initialiser this runs once per opened page; later renders keep the same
      // controller, or the same null.
      const [details] = useState(() => {
        if (isTitle(page.arguments)) {
          return new TitleDetailsController({ item: page.arguments, isFront: page.isFront });
        }
        log("A title's page was opened without a title");
        return null;
      });
      useEffect(() => () => details?.dispose(), [details]);
      return details ? <View details={details} /> : <NoTitlePage />;
    };
  },
};

function isTitle(value: unknown): value is ItemBox {
  // The cast checks nothing, it only lets the fields be read. Null and undefined stop at `?.`, and
  // a number such as 5 has no `id`, so each gives false. Other fields of the title are not
  // checked.
  const item = value as Partial<ItemBox> | null;
  return typeof item?.id === "string" && typeof item.title === "string" && typeof item.idProvPairsSlug === "string";
}

function NoTitlePage() {
  return (
    <PageScaffold appBar={<PageAppBar />}>
      <EmptyState icon={MovieIcon} title={pick("Ningún título encontrado", "Not found")} />
    </PageScaffold>
  );
}
