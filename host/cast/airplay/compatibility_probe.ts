/*
 * Tries in six stages whether a receiver could play a film, and answers with a report in two
 * languages. The stages run in order: who it is, its features, the pairing, a sealed question, the
 * address of the produced video, and a short playback. Each leaves its result for later ones in
 * shared variables. After the first that doesn't pass, the others are only listed as skipped,
 * which is why they may take those results as present. What was opened is closed at the end,
 * however it went.
 */
import { setTimeout as wait } from "node:timers/promises";
import type { JsonObject } from "../../../src/shared/json/ordered_json.ts";
import type { ProducedVideos } from "../video_producer/video_producer.ts";
import { readFeatures } from "./airplay_features.ts";
import { ControlConnection } from "./control_connection.ts";
import type { KnownReceivers } from "./known_receivers.ts";
import { details, outcomes, type StageName, stageLabels, type Texts } from "./probe_texts.ts";
import { readPropertyList } from "./property_list.ts";
import { ReceiverSession } from "./receiver_session.ts";
import { PairingRefusedError, pairTransiently } from "./transient_pairing.ts";

interface ProbeTarget {
  readonly id: string;
  readonly name: string;
  readonly model: string;
  readonly address: string;
  readonly port: number;
  readonly features: string;
  readonly producerPort: number;
}

/**
 * "blocked" is for a receiver that lacks something or refuses the pairing, "failed" for a step
 * that went wrong, and "skipped" for stages after either.
 */
type Status = "passed" | "blocked" | "failed" | "skipped";

/** A stage that ends the probe. */
class StageEnd extends Error {
  readonly status: Status;
  readonly detail: Texts;

  constructor(status: Status, detail: Texts) {
    // The second text of each pair is the English one.
    super(detail[1]);
    this.status = status;
    this.detail = detail;
  }
}

const testVideoMs = 5000;
const startsWithinMs = 8000;

/** Tries, one after the other, what sending a film needs. Nothing is paired for good. */
export async function probeReceiver(
  target: ProbeTarget,
  { videos, known }: { videos: Pick<ProducedVideos, "addressFor">; known: KnownReceivers },
): Promise<JsonObject> {
  const stages: JsonObject[] = [];
  // Set one by one as each point is reached, so the report shows how far it came even when the
  // stage then fails.
  const facts = { hapM1Accepted: false, hapSrpVerified: false, controlKeysDerived: false, rtspReady: false };
  let requiresPin = false;
  let stopped: Status | null = null;
  const add = (id: StageName, status: Status, detail: Texts) => {
    const [label, english] = stageLabels[id];
    stages.push({ id, label, status, detail: detail[0], english: { label: english, detail: detail[1] } });
  };
  /** Answers null when it, or one before, didn't pass. */
  const stage = async <T>(id: StageName, passed: Texts, otherwise: Texts, run: () => Promise<T>): Promise<T | null> => {
    if (stopped) {
      add(id, "skipped", details.skipped);
      return null;
    }
    try {
      const result = await run();
      add(id, "passed", passed);
      return result;
    } catch (error) {
      // A StageEnd brings its own status and text. Any other error counts as "failed" with the
      // stage's general text.
      const end = error instanceof StageEnd ? error : new StageEnd("failed", otherwise);
      stopped = end.status;
      add(id, end.status, end.detail);
      return null;
    }
  };

  let control: ControlConnection | null = null;
  let session: ReceiverSession | null = null;
  try {
    await stage("info", details.info, details.noInfo, async () => {
      // Caught separately, so that an unreachable receiver gets another text than one that says
      // nothing useful about itself.
      control = await ControlConnection.open(target.address, target.port).catch(() => {
        throw new StageEnd("failed", details.unreachable);
      });
      // With false, a key that differs from the remembered one isn't held against the receiver;
      // its id still has to match.
      await known.meet(control, target.id, false);
    });
    await stage("features", details.features, details.noVideo, async () => {
      const { supportsVideoV2, supportsTransientPairing } = readFeatures(target.features);
      if (!supportsVideoV2) throw new StageEnd("blocked", details.noVideo);
      if (!supportsTransientPairing) throw new StageEnd("blocked", details.noTransient);
    });
    const sessionKey = await stage("pairing", details.pairing, details.otherPairing, async () => {
      try {
        const key = await pairTransiently(control!, () => {
          facts.hapM1Accepted = true;
        });
        facts.hapSrpVerified = true;
        return key;
      } catch (error) {
        // Only a refusal by the receiver is "blocked". A connection that breaks off is passed on
        // and becomes "failed".
        if (!(error instanceof PairingRefusedError)) throw error;
        requiresPin = error.wantsCode;
        throw new StageEnd(
          "blocked",
          error.wantsCode ? details.wantsCode : error.step === "proof" ? details.wrongProof : details.otherPairing,
        );
      }
    });
    await stage("control", details.control, details.noControl, async () => {
      control!.seal(sessionKey!);
      facts.controlKeysDerived = true;
      // The same question that was asked unsealed before. A readable answer shows that both sides
      // came to the same keys.
      const { status, body } = await control!.request("GET", "/info");
      if (status !== 200 || !readPropertyList(body)) throw new StageEnd("failed", details.noControl);
      facts.rtspReady = true;
    });
    const video = await stage("producer", details.producer, details.noProducer, async () => {
      const address = await videos.addressFor(target.producerPort, target.address);
      if (address === null) throw new StageEnd("failed", details.noProducer);
      return address;
    });
    await stage("video", details.video, details.noPlayback, async () => {
      // Stored outside the stage before anything is played, so that the session is closed even
      // when play fails.
      session = await ReceiverSession.begin(control!, target.address, sessionKey!);
      await session.play(video!, 0);
      await seeItPlay(session);
    });
  } finally {
    // The session runs on the control connection, so one of the two is closed, the session if
    // there is one. The casts are needed because TypeScript doesn't see that the stages assign
    // these variables and takes them for null.
    if (session) (session as ReceiverSession).close();
    else (control as ControlConnection | null)?.close();
  }
  const outcome = outcomes[stopped === null ? "ready" : stopped === "blocked" ? "blocked" : "failed"];
  return {
    deviceId: target.id,
    deviceName: target.name,
    model: target.model,
    summary: outcome.summary[0],
    nextStep: outcome.nextStep[0],
    english: { summary: outcome.summary[1], nextStep: outcome.nextStep[1] },
    readyForMediaTrial: stopped === null,
    ...facts,
    requiresPin,
    stages,
  };
}

/** Until the film has really moved on. */
async function seeItPlay(session: ReceiverSession): Promise<void> {
  let moved = false;
  // Asks about every 250 ms until the film runs and its position is above 0; a rate of 1 at
  // position 0 isn't enough. The limit is checked before each question.
  for (const end = Date.now() + startsWithinMs; !moved; await wait(250)) {
    if (Date.now() > end) throw new StageEnd("failed", details.noPlayback);
    const playback = await session.playback();
    moved = playback !== null && playback.rate > 0 && playback.positionMs > 0;
  }
  // Lets the film be seen for five seconds. Neither this nor a failed stop changes the outcome,
  // since playing has been shown by now.
  await wait(testVideoMs);
  await session.stop().catch(() => {});
}
