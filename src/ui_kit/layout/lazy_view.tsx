import { signal } from "@preact/signals";
import type { FunctionComponent } from "preact";

/** A view whose code is fetched when it is first drawn; until then there is nothing in its place. */
export function lazyView<Props>(load: () => Promise<FunctionComponent<Props>>): FunctionComponent<Props> {
  const loaded = signal<FunctionComponent<Props> | null>(null);
  let isAsked = false;
  return (props) => {
    const View = loaded.value;
    if (View) return <View {...props} />;
    if (!isAsked) {
      isAsked = true;
      void load().then((view) => {
        loaded.value = view;
      });
    }
    return null;
  };
}
