import { PageAppBar, PageScaffold, PillButton, PlayIcon, pick } from "../../ui_kit/index.ts";
import type { TitleDetailsProps } from "../title/title_details_binding.tsx";

export function TitleDetailsScreen({ details }: TitleDetailsProps) {
  const isReady = details.sourcesReady.value;
  return (
    <PageScaffold appBar={<PageAppBar title={details.routeItem.title} />}>
      <p>{details.currentItem.value.overview}</p>
      {details.offersPlay.value && (
        <PillButton
          look="filled"
          icon={PlayIcon}
          busy={!isReady || details.isActionBusy.value}
          label={isReady ? pick("Ver ahora", "Watch now") : pick("Actualizando fuentes...", "Updating sources...")}
          onTap={() => void details.playFromDetails()}
        />
      )}
    </PageScaffold>
  );
}
