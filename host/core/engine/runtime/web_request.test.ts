import type { ServerResponse } from "node:http";
import { expect, test } from "vitest";
import { webService } from "../../testing/web_service.ts";
import { requestForScript } from "./web_request.ts";

test("only a few long answers are held at once, and short ones pass them", async () => {
  const stuck: ServerResponse[] = [];
  const service = await webService(({ pathname }, response) => {
    if (pathname === "/short") return response.end("short");
    // More than what fits between the two ends.
    response.write(Buffer.alloc(14_000_000));
    if (pathname === "/stuck") stuck.push(response);
    else response.end();
  });
  const ended: string[] = [];
  const ask = (path: string) => {
    const done = () => ended.push(path);
    return requestForScript(service.url + path, "null").then(done, done);
  };
  const asked = Array.from({ length: 8 }, () => ask("/stuck"));
  await expect.poll(() => stuck.filter((response) => response.writableLength === 0)).toHaveLength(8);
  asked.push(ask("/long"));
  await ask("/short");
  await new Promise((resolve) => setTimeout(resolve, 300));
  expect(ended).toEqual(["/short"]);
  for (const response of stuck) response.destroy();
  await Promise.all(asked);
  expect(ended.at(-1)).toBe("/long");
  await service.close();
});
