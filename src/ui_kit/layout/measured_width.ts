import { useLayoutEffect, useState } from "preact/hooks";

/** Of a list that arranges its cards by it; 0 until it is laid out, 1 when it isn't wanted. */
export function useMeasuredWidth(list: { readonly current: HTMLElement | null }, isWanted = true): number {
  const [width, setWidth] = useState(isWanted ? 0 : 1);
  useLayoutEffect(() => {
    if (!isWanted) return;
    const element = list.current!;
    // A list that is hidden for a while keeps its size, and with it the place to which it is scrolled.
    const measure = () => setWidth((before) => element.clientWidth || before);
    measure();
    const sizes = new ResizeObserver(measure);
    sizes.observe(element);
    return () => sizes.disconnect();
  }, [list, isWanted]);
  return width;
}
