import { Choices } from "../../../player/controls/panels/choices.tsx";
import { usePlayer } from "../player_context.ts";

export function SourcesPanel() {
  const player = usePlayer();
  const launch = player.launch.value;
  const labels = launch?.sources ?? [];
  const choices = labels.map((label, index) => {
    const before = labels.slice(0, index).filter((other) => other === label).length;
    return {
      label,
      // Several may have one name
      detail: before > 0 ? String(before + 1) : null,
      isChosen: index === launch?.currentSource,
      choose() {
        player.bars.closePanel();
        player.ask("pickSource", { index });
      },
    };
  });
  return <Choices choices={choices} />;
}
