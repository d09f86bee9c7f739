/*
 * Lists the launch's sources, marks the current one and asks for another by its index, since
 * labels may repeat. Without a launch the list is empty.
 */
import { Choices } from "../../../player_kit/controls/panels/choices.tsx";
import { numberOfSameName } from "../../../player_kit/controls/panels/same_names.ts";
import { usePlayer } from "../player_context.ts";

export function SourcesPanel() {
  const player = usePlayer();
  const launch = player.launch.value;
  const labels = launch?.sources ?? [];
  const choices = labels.map((label, index) => ({
    label,
    detail: numberOfSameName(labels, index)?.toString(),
    isChosen: index === launch?.currentSource,
    choose() {
      // Closed first, so the panel is out of the way when the source changes.
      player.bars.closePanel();
      player.ask("pickSource", { index });
    },
  }));
  return <Choices choices={choices} />;
}
