/*
 * Places the review card on its page and ties it to focus and the back action. The prompt object
 * decides when the card is visible; this component starts it, disposes of it when unmounted and
 * passes the buttons' taps on to it. After the card is hidden it stays in the document for another
 * 250 ms, inert and marked as leaving.
 */
import { useEffect, useLayoutEffect, useState } from "preact/hooks";
import { backPriority } from "../../navigation/navigator.ts";
import { usePage } from "../../navigation/page_stack.tsx";
import { find } from "../../services/registry.ts";
import { FocusNode } from "../../ui_kit/index.ts";
import { RateAppDialog } from "./rate_app_dialog.tsx";
import { RatePrompt, type RatePromptTimes } from "./rate_prompt.ts";

const leaveMs = 250;

interface RatePromptHostProps extends RatePromptTimes {
  readonly isTv: boolean;
}

/** Shows, once in a while, the card that asks for a review. */
export function RatePromptHost({ isTv, ...times }: RatePromptHostProps) {
  const page = usePage();
  // Created once for each mounted host, so the times of the first render stay in force.
  const [prompt] = useState(() => new RatePrompt(times, () => page.isFront.value));
  const [rateFocus] = useState(() => new FocusNode());
  const isVisible = prompt.visible.value;
  const isShown = useLingering(isVisible, leaveMs);

  useEffect(() => {
    void prompt.start();
    return () => prompt.dispose();
  }, [prompt]);

  useLayoutEffect(() => {
    if (!isVisible) return;
    // Has to be read before the card takes the focus, or there would be nothing to return to.
    const before = document.activeElement;
    const hasFocus = () => rateFocus.element?.closest(".rate-app-card")?.contains(document.activeElement);
    // Only a TV moves the focus to the card by itself; elsewhere the user's focus stays where it
    // is.
    if (isTv) rateFocus.requestFocus();
    const stopBack = find("navigator").onBack({
      name: "rate-app",
      priority: backPriority.overlay,
      handle() {
        // Back dismisses the card only while the focus is inside it.
        if (!hasFocus()) return false;
        void prompt.dismiss();
        return true;
      },
    });
    return () => {
      stopBack();
      // Focus that the user has moved elsewhere is left alone, and so is an earlier element that
      // has since been removed.
      if (hasFocus() && before instanceof HTMLElement && before.isConnected) before.focus({ preventScroll: true });
    };
  }, [isVisible]);

  if (!isShown) return null;
  return (
    <div class="rate-prompt" data-tv={isTv || undefined} data-leaving={!isVisible || undefined} inert={!isVisible}>
      <RateAppDialog focusNode={rateFocus} onRate={() => void prompt.rate()} onDismiss={() => void prompt.dismiss()} />
    </div>
  );
}

/** Stays true a little longer than the value, for the way out. */
function useLingering(value: boolean, ms: number): boolean {
  const [lingers, setLingers] = useState(value);
  useEffect(() => {
    if (value) {
      setLingers(true);
      return;
    }
    const timer = setTimeout(() => setLingers(false), ms);
    return () => clearTimeout(timer);
  }, [value, ms]);
  // The value itself counts too, so the card appears in the same render and not only after the
  // effect has run.
  return value || lingers;
}
