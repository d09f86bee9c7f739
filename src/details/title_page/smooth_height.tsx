import type { ComponentChildren } from "preact";
import { useLayoutEffect, useRef } from "preact/hooks";
import { px } from "../../ui_kit/index.ts";

/** What comes later pushes the rest away gently. */
export function SmoothHeight({ children }: { readonly children: ComponentChildren }) {
  const frame = useRef<HTMLDivElement>(null);
  const content = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const element = content.current!;
    let { offsetWidth: width, offsetHeight: height } = element;
    const sizes = new ResizeObserver(() => {
      const [oldWidth, oldHeight] = [width, height];
      ({ offsetWidth: width, offsetHeight: height } = element);
      // A turned device or a page that was hidden is no change of the content.
      if (width !== oldWidth || height === oldHeight) return;
      const steps = [oldHeight, height].map((size) => ({ height: px(size), overflow: "clip" }));
      frame.current!.animate(steps, { duration: 220, easing: "ease-out" });
    });
    sizes.observe(element);
    return () => sizes.disconnect();
  }, []);
  return (
    <div ref={frame}>
      <div ref={content} style={{ display: "flow-root" }}>
        {children}
      </div>
    </div>
  );
}
