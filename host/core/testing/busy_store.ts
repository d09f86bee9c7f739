// Writes settings and favourites, prints the number of each write that was answered, and dies in the middle of an answer.
import { writeSync } from "node:fs";
import { ItemBox } from "../../../src/shared/messages/index.ts";
import type { CoreConnection } from "../core.ts";
import { createStore } from "../store/index.ts";

const lastAnswer = 3000;
let answers = 0;

const { handlers } = createStore();
const connection: CoreConnection = {
  signal: new AbortController().signal,
  log: (text) => writeSync(2, text),
  send(_name, message) {
    if (!("requestId" in message && "success" in message && message.success)) return;
    writeSync(1, `${message.requestId}\n`);
    if (++answers === lastAnswer) process.kill(process.pid, "SIGKILL");
  },
};

handlers.GetResourcesReq({ path: process.argv[2]!, deviceParameter: 35, fixedParameter: 70 }, connection);
for (let number = 0; number < 10_000; number++) {
  if (number % 2 === 0) {
    const value = { kind: "Float", value: number } as const;
    handlers.SetDynamicRequest({ requestId: number, key: `key ${number}`, value }, connection);
  } else {
    const item = ItemBox.make({ id: `${number}`, title: "A film", type: "movie", updatedAt: 0, idProvPairsSlug: "{}" });
    handlers.SetFavRequest({ requestId: number, item }, connection);
  }
  // Now alone, now several at once, as they come from a socket.
  if (number % 7 === 0) await new Promise((resolve) => setImmediate(resolve));
}
