import { mkdir, readFile, writeFile } from "node:fs/promises";
import type { Server } from "node:http";
import type { AddressInfo } from "node:net";
import { dirname } from "node:path";

/**
 * Listens on loopback and answers the port. Without a wish it takes the port of last time: what an application has
 * stored meanwhile, such as unfinished downloads, holds addresses of this world.
 */
export async function listen(server: Server, port: number, portFile: string): Promise<number> {
  const last = port === 0 ? Number(await readFile(portFile, "utf8").catch(() => "0")) : 0;
  const start = (wanted: number) =>
    new Promise<void>((resolve, reject) => {
      server.once("error", reject);
      server.listen(wanted, "127.0.0.1", () => {
        server.off("error", reject);
        resolve();
      });
    });
  if (last > 0 && last < 65_536) await start(last).catch(() => start(0));
  else await start(port);
  const taken = (server.address() as AddressInfo).port;
  if (port === 0 && taken !== last) {
    await mkdir(dirname(portFile), { recursive: true });
    await writeFile(portFile, String(taken));
  }
  return taken;
}
