import { withApplication } from "./application.ts";
import { againstAllowedTime, type Measurement } from "./measurement.ts";
import { quantile } from "./median.ts";

const allowedMs = 100;
/** How much slower a TV device is. */
const slowdown = 4;
const walk = "RRRRRRDRRDDLLLDRRDUURRRRRRRRDDDDDDUUUUUULLLLDDRRRRDDDDDDDDRRDDLLUUUUUUUUUUUURRRRRRR";
const keys: Readonly<Record<string, string>> = { U: "ArrowUp", D: "ArrowDown", L: "ArrowLeft", R: "ArrowRight" };

/** A walk over the TV's home page on a slow device: from each key press to the frame that answers it. */
export async function run(): Promise<Measurement[]> {
  const times: number[] = [];
  await withApplication({ deviceKind: "tv" }, async (browser, address) => {
    const page = await browser.newPage({ viewport: { width: 1920, height: 1080 } });
    await page.goto(address);
    await page.locator(".poster-card:focus").waitFor();
    const session = await page.context().newCDPSession(page);
    await session.send("Emulation.setCPUThrottlingRate", { rate: slowdown });
    for (const key of walk) {
      const watch = await page.evaluateHandle(watchNextPress);
      await page.keyboard.press(keys[key]!);
      times.push(await watch.evaluate(({ answered }) => answered));
      await page.waitForTimeout(300);
    }
  });
  return [againstAllowedTime("95th percentile of the focus on a slow TV", quantile(times, 0.95), allowedMs)];
}

/** How long it takes from the next key press until its frame is drawn. */
function watchNextPress(): { readonly answered: Promise<number> } {
  const { promise, resolve } = Promise.withResolvers<number>();
  const pressed = ({ timeStamp }: KeyboardEvent) => {
    // The task that follows the frame's own.
    const drawn = () => resolve(performance.now() - timeStamp);
    requestAnimationFrame(() => scheduler.postTask(drawn, { priority: "user-blocking" }));
  };
  window.addEventListener("keydown", pressed, { capture: true, once: true });
  return { answered: promise };
}
