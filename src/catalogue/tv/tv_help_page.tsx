/*
 * Shows a page with a title bar and a notice that there is no help yet.
 */
import { EmptyState, HelpIcon, PageAppBar, PageScaffold, pick } from "../../ui_kit/index.ts";

export function TvHelpPage() {
  return (
    <PageScaffold appBar={<PageAppBar title={pick("Ayuda", "Help")} />}>
      <EmptyState icon={HelpIcon} title={pick("La ayuda todavía no está disponible", "Help isn't available yet")} />
    </PageScaffold>
  );
}
