/*
 * Tells which addresses belong to this machine and announces services by multicast DNS. The
 * receivers use the first to turn others away and the second to be found.
 */
import { createSocket } from "node:dgram";
import createMulticastDns from "multicast-dns";
import { allOwnAddresses } from "../../host/web/own_addresses.ts";

/** Sample receivers take films from this machine alone, whoever else is in the network. */
export function isOwnAddress(address: string | undefined): boolean {
  // A socket that takes both IP versions gives IPv4 addresses with this prefix, while the list is
  // compared without it.
  return allOwnAddresses().includes(address?.replace(/^::ffff:/, "") ?? "");
}

export interface Service {
  /** Such as "_googlecast._tcp.local". */
  readonly type: string;
  readonly name: string;
  readonly port: number;
  readonly facts: Readonly<Record<string, string>>;
}

/** Answers those who look for the service until the answered function is called. Nothing leaves this machine. */
export function announce({ type, name, port, facts }: Service): () => void {
  const instance = `${name}.${type}`;
  // Runs of other characters become one hyphen: "Living Room (2)" gives "Living-Room-2-.local".
  const host = `${name.replace(/[^a-z0-9]+/gi, "-")}.local`;
  // One responder for each address, so that the A record names the address of the network it
  // answers on.
  const closers = allOwnAddresses().map((address) => {
    const socket = createSocket({ type: "udp4", reuseAddr: true });
    const dns = createMulticastDns({ interface: address, bind: "0.0.0.0", socket });
    const answers = (ttl: number) => [
      { name: type, type: "PTR" as const, ttl, data: instance },
      { name: instance, type: "SRV" as const, ttl, data: { target: host, port, priority: 0, weight: 0 } },
      {
        name: instance,
        type: "TXT" as const,
        ttl,
        data: Object.entries(facts).map(([key, value]) => `${key}=${value}`),
      },
      { name: host, type: "A" as const, ttl, data: address },
    ];
    dns.on("error", (error) => console.error(`Not announced on ${address}: ${error.message}`));
    dns.on("warning", () => {});
    dns.on("ready", () => {
      // With 0, multicast stays on this machine. It has to be set before the first answer goes
      // out.
      socket.setMulticastTTL(0);
      dns.respond({ answers: answers(120) });
    });
    dns.on("query", ({ questions }) => {
      // DNS names are the same in upper and lower case.
      const names = [type, instance, host].map((known) => known.toLowerCase());
      if (questions.some((question) => names.includes(question.name.toLowerCase()))) {
        dns.respond({ answers: answers(120) });
      }
    });
    // A lifetime of 0 tells listeners to forget the records. The socket is destroyed only after
    // that is sent.
    return () => dns.respond({ answers: answers(0) }, () => dns.destroy());
  });
  return () => {
    for (const close of closers) close();
  };
}
