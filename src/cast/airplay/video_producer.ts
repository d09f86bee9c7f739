import { channelNames, platform } from "../../platform/index.ts";
import type { AirPlayVideo, CastAnswer } from "../../shared/channels/cast.ts";
import { integerOr } from "../../shared/json/value_or_default.ts";
import { pick } from "../../ui_kit/texts/app_localizations.ts";
import { CastFailure } from "../models/cast_failure.ts";
import { type CastMediaRequest, defaultSubtitleTrack } from "../models/cast_media_request.ts";
import { readAirPlayFailure } from "./read_airplay_failure.ts";

/** The platform's part: makes video for receivers that can't read a source themselves. Each start answers its port. */
export class VideoProducer {
  /** One that a page before this one has started may still run. */
  #isRunning = true;

  async start(
    { headers, subtitles }: CastMediaRequest,
    video: Pick<AirPlayVideo, "url" | "mimeType" | "positionMs">,
  ): Promise<number> {
    await this.stop();
    const subtitle = defaultSubtitleTrack(subtitles);
    const answer = await channel().invoke("startAirPlayVideoSession", {
      url: video.url,
      headers,
      positionMs: video.positionMs,
      mimeType: video.mimeType,
      ...(subtitle && {
        subtitleUrl: subtitle.url,
        subtitleMimeType: subtitle.mimeType,
        subtitleLanguage: subtitle.language,
        subtitleHeaders: headers,
      }),
    });
    const noProducer = pick(
      "Android no pudo iniciar el productor Media3 de la fuente seleccionada.",
      "Android could not start the Media3 producer of the chosen source.",
    );
    const port = readPort(answer, noProducer);
    this.#isRunning = true;
    return port;
  }

  async stop(): Promise<void> {
    if (!this.#isRunning) return;
    this.#isRunning = false;
    await endProducer();
  }
}

/** A few seconds of test video for as long as the action takes. */
export async function withTestVideo<T>(action: (producerPort: number) => Promise<T>): Promise<T> {
  const noProducer = pick(
    "Android no pudo iniciar el productor Media3 de video H.264.",
    "Android could not start the Media3 producer of H.264 video.",
  );
  const port = readPort(await channel().invoke("startAirPlayVideoProbe"), noProducer);
  try {
    return await action(port);
  } finally {
    await endProducer();
  }
}

/** It ends with the next one anyway. */
async function endProducer(): Promise<void> {
  await channel()
    .invoke("stopAirPlayVideoProducer")
    .catch(() => {});
}

function readPort(answer: CastAnswer<{ port: number }>, otherwise: string): number {
  if (!answer.ok) throw readAirPlayFailure({ ...answer });
  const port = integerOr(answer.port, 0);
  if (port < 1) throw new CastFailure("unavailable", otherwise);
  return port;
}

function channel() {
  return platform().channel(channelNames.cast);
}
