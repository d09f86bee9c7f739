import { Choices } from "../../../player/controls/panels/choices.tsx";
import { usePlayer } from "../player_context.ts";

export function SourcesPanel() {
  const player = usePlayer();
  const launch = player.launch.value;
  const choices = (launch?.sources ?? []).map((label, index) => ({
    label,
    isChosen: index === launch?.currentSource,
    choose() {
      player.bars.closePanel();
      player.ask("pickSource", { index });
    },
  }));
  return <Choices choices={choices} />;
}
