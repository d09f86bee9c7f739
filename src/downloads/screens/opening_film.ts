import { backPriority } from "../../navigation/navigator.ts";
import { find } from "../../services/registry.ts";

/** Whether the film is still wanted. Asked once, right before it shows: from then on Back belongs to the player. */
export type MayShow = () => boolean;

/** The one that is being opened. */
let opening: object | null = null;

/**
 * Opens a film whose place may take a while to find. Until it shows, Back and other pages give it up, and a second call
 * does nothing.
 */
export async function openFilm(open: (mayShow: MayShow) => Promise<unknown>): Promise<void> {
  if (opening) return;
  const own = {};
  opening = own;
  const navigator = find("navigator");
  const pageInFront = () => navigator.pages.peek().at(-1)?.key;
  const page = pageInFront();
  const end = () => {
    stopListening();
    if (opening === own) opening = null;
  };
  const stopListening = navigator.onBack({
    name: "opening film",
    priority: backPriority.player,
    handle() {
      end();
      return true;
    },
  });
  const mayShow = () => {
    const isWanted = opening === own && pageInFront() === page;
    end();
    return isWanted;
  };
  await open(mayShow).finally(end);
}
