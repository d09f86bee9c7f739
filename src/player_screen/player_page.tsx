import { useEffect } from "preact/hooks";
import { find } from "../services/registry.ts";
import { EmptyState, PageAppBar, PageScaffold, PlayIcon, pick } from "../ui_kit/index.ts";

/** Says what it would play. */
export function PlayerPage() {
  const options = find("mediaOptionsController");
  useEffect(() => () => options.cancelPlayOptions(), [options]);
  const option = options.options.value[options.selectedIndex];
  const title = options.item?.title ?? option?.title ?? "";
  return (
    <PageScaffold appBar={<PageAppBar title={title} />}>
      <EmptyState icon={PlayIcon} title={title} text={option?.label}>
        {pick("El reproductor todavía no está disponible.", "The player is not available yet.")}
      </EmptyState>
    </PageScaffold>
  );
}
