import { randomUUID } from "node:crypto";
import { channelNames } from "../../src/shared/channel_names.ts";
import type { CastAnswer, CastCalls } from "../../src/shared/channels/cast.ts";
import type { Handlers, HostPeer } from "../../src/shared/channels/index.ts";
import type { MethodHandlers } from "../../src/shared/host_protocol/index.ts";
import type { LentFiles } from "../channels/index.ts";
import { AwakeGuard } from "./awake_guard.ts";
import { refusalOf } from "./cast_refusal.ts";
import { GoogleCastSender } from "./google_cast/google_cast_sender.ts";
import { type ProducedVideos, VideoProducer } from "./video_producer/video_producer.ts";

interface CastSendersOptions {
  readonly lentFiles: LentFiles;
  /** The real path behind one from the page. Refuses what the page may not use. */
  resolvePath(path: string): Promise<string>;
  log(line: string): void;
}

interface CastSenders {
  /** What was made for receivers that the core steers. */
  readonly videos: ProducedVideos;
  /** No receiver needs this machine awake any more. */
  letSleep(): void;
  /** Answers this page's calls until the answered function is called. What plays on a receiver goes on without it. */
  attach(peer: HostPeer): () => void;
  close(): Promise<void>;
}

const done: CastAnswer = { ok: true };

/** The platform's side of sending films to receivers. */
export function createCastSenders({ lentFiles, resolvePath, log }: CastSendersOptions): CastSenders {
  let page: HostPeer | null = null;
  const googleCast = new GoogleCastSender({
    onReceivers: (receivers) => page?.emit(channelNames.castDevices, receivers),
    onReport: (report) => page?.emit(channelNames.castSession, report),
    log,
  });
  const producer = new VideoProducer({ resolvePath, log });
  const guard = new AwakeGuard();
  const leases = new Map<string, number>();
  /** As the page wrote it: addresses and headers in it are secret. */
  let runningCast: string | null = null;

  const handlers: Handlers<CastCalls> = {
    ...googleCast.handlers,
    startDiscoveryGuard: () => {
      guard.hold("discovery");
      return done;
    },
    stopDiscoveryGuard: () => {
      guard.letGo("discovery");
      return done;
    },
    openLocalFileLease: async ({ uri }) => {
      const fd = await lentFiles.lend(uri);
      const leaseId = randomUUID();
      leases.set(leaseId, fd);
      return { ok: true, leaseId, fd };
    },
    closeLocalFileLease: ({ leaseId }) => {
      const fd = leases.get(leaseId);
      leases.delete(leaseId);
      if (fd !== undefined) lentFiles.takeBack(fd);
      return done;
    },
    startGatewayGuard: () => {
      guard.hold("gateway");
      return done;
    },
    stopGatewayGuard: () => {
      guard.end("gateway");
      return done;
    },
    keepRunningCast: ({ text }) => {
      runningCast = text;
      return done;
    },
    readRunningCast: () => ({ ok: true, text: runningCast }),
    startAirPlayVideoSession: async (video) => ({ ok: true, port: await producer.start(video) }),
    startAirPlayVideoProbe: async () => ({ ok: true, port: await producer.startTest() }),
    stopAirPlayVideoProducer: async () => {
      await producer.stop();
      return done;
    },
  };
  return {
    videos: producer,
    letSleep: () => guard.end("gateway"),
    attach(peer) {
      page = peer;
      const detach = peer.handle(channelNames.cast, withRefusals(handlers));
      return () => {
        detach();
        if (page !== peer) return;
        page = null;
        googleCast.stopDiscovery();
        guard.end("discovery");
      };
    },
    async close() {
      guard.close();
      await Promise.all([googleCast.close(), producer.close()]);
    },
  };
}

/** A failure becomes an answer that says so. */
function withRefusals(handlers: Handlers<CastCalls>): Handlers<CastCalls> {
  const answering = Object.entries(handlers as MethodHandlers).map(([name, handler]) => [
    name,
    async (args: never, signal: AbortSignal) => {
      try {
        return await handler(args, signal);
      } catch (error) {
        return refusalOf(error);
      }
    },
  ]);
  return Object.fromEntries(answering) as Handlers<CastCalls>;
}
