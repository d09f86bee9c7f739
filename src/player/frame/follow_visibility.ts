const steps = [0, 0.01, 0.25, 0.5, 0.75, 1];

/** Hears how much of an element is on the screen, 0 to 1, until the answered function is called. */
export function followVisibility(element: Element, hear: (share: number) => void): () => void {
  const observer = new IntersectionObserver((entries) => hear(entries.at(-1)!.intersectionRatio), { threshold: steps });
  observer.observe(element);
  return () => observer.disconnect();
}
