/*
 * Answers the calls that the parent process sends as messages, each with one reply that carries
 * the id of its request. The call "open" has to come first: it sets the address, input and
 * subtitles that playback shares, and the conversion is made from them when first needed.
 * Thumbnails and stills read through inputs of their own.
 */
import { AV_LOG_QUIET } from "node-av/constants";
import { Log } from "node-av/lib";
import { endWhenTooLarge } from "../../memory_limit.ts";
import { MediaFault } from "../media_fault.ts";
import type { MediaInfo } from "../media_info.ts";
import { Conversion } from "./conversion.ts";
import { describeMedia } from "./describe_tracks.ts";
import { measureLength } from "./measured_length.ts";
import { MediaInput } from "./media_input.ts";
import type { ConverterCalls, ConverterReply, ConverterRequest, MediaAddress } from "./messages.ts";
import { SubtitleReading } from "./subtitles/subtitle_reading.ts";

/*
 * The process that reads one medium for one playback. Media come from strangers, and their readers are native code: what
 * goes wrong here must not reach the host. It ends with its host, and when it takes too much memory.
 */

let address: MediaAddress = { url: "", through: null };
let input: MediaInput | null = null;
let conversion: Conversion | null = null;
let subtitles: SubtitleReading | null = null;
/** Of its own, so that a glance elsewhere doesn't move the playback. */
let thumbnailInput: MediaInput | null = null;
/**
 * The end of a queue: each thumbnail waits for the one before, since they share one input and
 * would move it under each other.
 */
let thumbnails: Promise<unknown> = Promise.resolve();

/** Past the titles that a film begins with. */
const stillPlace = 0.15;

type Handlers = {
  [K in keyof ConverterCalls]: (args: ConverterCalls[K]["args"]) => Promise<ConverterCalls[K]["result"]>;
};

const handlers: Handlers = {
  open: async (args): Promise<MediaInfo> => {
    address = args.address;
    input = await MediaInput.open(address);
    const media = describeMedia(input);
    // Measured only when the container tells no length; a failed measurement counts as 0.
    media.durationMs ||= await measureLength(address, input.format).catch(() => 0);
    // This must come before any other read of the input, as it takes the very first packet and
    // keeps it as the next one.
    if (media.durationMs === 0) media.beginning = await input.lookAtBeginning();
    subtitles = new SubtitleReading(address, input, media.subtitles);
    return media;
  },
  begin: async (args) => conversionOfFilm().begin(args),
  piece: async (args) => conversionOfFilm().piece(args),
  more: async (args) => {
    // Going on needs a conversion that was begun, so none is made here.
    if (conversion === null) throw new MediaFault("converter", "nothing begun");
    return conversion.more(args.stream);
  },
  cues: (args) => {
    if (subtitles === null) throw new MediaFault("converter", "nothing opened");
    return subtitles.cues(args.index, args.fromMs, args.toMs, conversion !== null);
  },
  thumbnail: (args) => {
    const made = thumbnails.then(async () => {
      thumbnailInput ??= await MediaInput.open(address);
      const { makeThumbnail } = await import("./thumbnail.ts");
      return makeThumbnail(thumbnailInput, args.positionMs, args.width);
    });
    // The queue goes on after a failure, with a new input for the next thumbnail. The caller still
    // gets the error, because it holds `made` and not this caught promise.
    thumbnails = made.catch(async () => {
      await thumbnailInput?.close();
      thumbnailInput = null;
    });
    return made;
  },
  still: async ({ path, width }) => {
    const film = await MediaInput.openFile(path);
    try {
      const { makeThumbnail } = await import("./thumbnail.ts");
      // A film of 100 minutes gives the picture at minute 15.
      return await makeThumbnail(film, film.durationMs * stillPlace, width);
    } finally {
      await film.close();
    }
  },
};

function conversionOfFilm(): Conversion {
  if (input === null || subtitles === null) throw new MediaFault("converter", "nothing opened");
  // Made once and then kept, so that "begin", "piece" and "more" work on the same one.
  conversion ??= new Conversion(address, input, subtitles);
  return conversion;
}

async function answer(request: ConverterRequest): Promise<ConverterReply> {
  try {
    const handler = handlers[request.call] as (args: unknown) => Promise<never>;
    return { id: request.id, result: await handler(request.args) };
  } catch (error) {
    // Errors of other kinds get the code "converter", so a reply always has a code to tell.
    const fault = error instanceof MediaFault ? error : new MediaFault("converter", String(error));
    return { id: request.id, fault: fault.code, message: fault.message };
  }
}

Log.setLevel(AV_LOG_QUIET);
// Messages are not queued: a call may start while an earlier one still waits, and replies may come
// in another order.
process.on("message", async (request: ConverterRequest) => {
  const reply = await answer(request);
  // The host may have gone while the answer was made.
  if (process.connected) process.send?.(reply);
});
process.on("disconnect", () => process.exit(0));
endWhenTooLarge();
