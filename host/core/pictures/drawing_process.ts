// Draws the SVG picture that comes over standard input.
import { buffer } from "node:stream/consumers";
import { fitPicture } from "./fit_picture.ts";

const [limits, limitMs] = process.argv.slice(2);
// The host may be gone by then.
setTimeout(() => process.kill(process.pid, "SIGKILL"), Number(limitMs)).unref();
process.stdout.write(await fitPicture(await buffer(process.stdin), JSON.parse(limits!), true));
