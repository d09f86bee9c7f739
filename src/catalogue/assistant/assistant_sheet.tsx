/*
 * Shows a page with the assistant's title and a notice that it isn't available yet; it takes no
 * questions and keeps no state.
 */
import { EmptyState, HelpIcon, PageAppBar, PageScaffold, pick } from "../../ui_kit/index.ts";

/** Answers questions about the application. */
export function AssistantSheet() {
  return (
    <PageScaffold appBar={<PageAppBar title={pick("Preguntas sobre la app", "Questions about the app")} />}>
      <EmptyState
        icon={HelpIcon}
        title={pick("El asistente todavía no está disponible", "The assistant isn't available yet")}
      />
    </PageScaffold>
  );
}
