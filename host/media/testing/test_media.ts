/*
 * Makes films for tests without any sample files. FFmpeg's own generators supply picture and
 * tones, which `encodeTrack` turns into encoded packets held in memory; subtitle packets are put
 * together by hand. All become tracks of one shape, with parameters, a time base and packets, and
 * `write` merges them by time into the file. It frees the packets at the end, so a set of tracks
 * can be written only once.
 */
import { FilterAPI } from "node-av/api";
import {
  AV_CHANNEL_LAYOUT_5POINT1,
  AV_CHANNEL_LAYOUT_STEREO,
  AV_CODEC_FLAG_GLOBAL_HEADER,
  AV_CODEC_ID_HDMV_PGS_SUBTITLE,
  AV_CODEC_ID_SUBRIP,
  AV_LOG_QUIET,
  AV_PICTURE_TYPE_NONE,
  AV_PIX_FMT_YUV420P,
  AV_PKT_DATA_DISPLAYMATRIX,
  AV_PKT_FLAG_KEY,
  AV_SAMPLE_FMT_FLTP,
  AV_SAMPLE_FMT_S32,
  type AVCodecID,
  type AVDisposition,
  AVMEDIA_TYPE_SUBTITLE,
  type FFVideoEncoder,
} from "node-av/constants";
import {
  Codec,
  CodecContext,
  CodecParameters,
  Dictionary,
  FFmpegError,
  FormatContext,
  Frame,
  InputFormat,
  Log,
  Packet,
  Rational,
} from "node-av/lib";
import { openDecoder } from "../converter/outputs/coding.ts";

export type TestMedia = {
  /**
   * Its ending selects the container format.
   */
  path: string;
  seconds: number;
  /** Such as "1920x1080"; small when left out. */
  size?: string;
  video: { codec: "libx264" | "libx265"; options?: Record<string, string | number> };
  audio: { codec: "aac" | "ac3" | "dca"; language: string; mark?: AVDisposition; hasSixChannels?: boolean }[];
  /** As long as the picture when left out. */
  soundSeconds?: number;
  /** How often the film of so many seconds comes after itself; once when left out. */
  repeats?: number;
  /** Texts that show for a second each, one every two seconds. */
  texts?: boolean;
  /** Pictures likewise, as on Blu-ray discs. */
  pictures?: boolean;
  /** Lies on its side and tells so. */
  turned?: boolean;
  /** Of what writes the file. */
  format?: Record<string, string | number>;
};

/**
 * The times of the packets count in units of `timeBase`, which differs from track to track.
 */
type Track = {
  parameters: CodecParameters;
  timeBase: Rational;
  packets: Packet[];
  language?: string;
  mark?: AVDisposition;
};

export const framesASecond = 25;
/**
 * A 3 by 3 display matrix in the machine's byte order: 65536 stands for 1 in 16.16 fixed point,
 * and the last number for 1 in 2.30.
 */
const quarterTurn = Buffer.from(new Int32Array([0, 65536, 0, -65536, 0, 0, 0, 0, 1 << 30]).buffer);
const milliseconds = new Rational(1, 1000);

/** Writes a small film of moving test pictures and a tone for each audio track. */
export async function makeTestMedia(media: TestMedia): Promise<string> {
  // This holds for the whole process, not just for this film.
  Log.setLevel(AV_LOG_QUIET);
  const tracks = [
    await encodeTrack(
      `testsrc2=s=${media.size ?? "320x180"}:r=${framesASecond}:d=${media.seconds}`,
      media.video.codec,
      {
        g: 50,
        bf: 2,
        preset: "ultrafast",
        ...media.video.options,
      },
    ),
  ];
  // Only this note tells of the turn; the encoded pictures stay as they are. It must be added
  // before `write` copies the parameters.
  if (media.turned) tracks[0]!.parameters.addCodedSideData(AV_PKT_DATA_DISPLAYMATRIX, quarterTurn);
  for (const [index, { codec, language, mark, hasSixChannels }] of media.audio.entries()) {
    // Each track has its own pitch, 440, 880, 1320 Hz and so on, so they can be told apart.
    const sound = `sine=f=${440 * (index + 1)}:r=48000:d=${media.soundSeconds ?? media.seconds}`;
    // FFmpeg counts its DTS encoder as experimental and opens it only with `strict` at -2.
    tracks.push({
      ...(await encodeTrack(sound, codec, codec === "dca" ? { strict: -2, b: 512_000 } : {}, hasSixChannels)),
      language,
      mark,
    });
  }
  // A film of 5 seconds gets two starts, at 500 and 2500 ms; one shorter than 2 seconds gets none.
  const starts = Array.from({ length: Math.floor(media.seconds / 2) }, (_, index) => index * 2000 + 500);
  if (media.texts) {
    const packets = starts.map((start, index) => packetOf(Buffer.from(`<i>Line</i> ${index + 1}`), start, 1000));
    tracks.push({
      parameters: subtitleParameters(AV_CODEC_ID_SUBRIP),
      timeBase: milliseconds,
      packets,
      language: "spa",
    });
  }
  if (media.pictures) {
    // Such a picture stays until the next one replaces it, so an empty one follows a second later
    // to clear it: shown at 500, gone at 1500 ms.
    const packets = starts.flatMap((start) => [
      packetOf(pgsPicture(true), start, 0),
      packetOf(pgsPicture(false), start + 1000, 0),
    ]);
    const parameters = subtitleParameters(AV_CODEC_ID_HDMV_PGS_SUBTITLE);
    tracks.push({ parameters, timeBase: milliseconds, packets, language: "eng" });
  }
  await write(media, tracks);
  return media.path;
}

/**
 * Runs a generator through decoder, filter and encoder, for picture and sound alike. A width above
 * zero marks the picture.
 */
async function encodeTrack(
  source: string,
  codecName: string,
  options: Record<string, string | number>,
  hasSixChannels = false,
): Promise<Track> {
  const input = new FormatContext();
  input.allocContext();
  FFmpegError.throwIfError(await input.openInput(source, InputFormat.findInputFormat("lavfi"), null), source);
  const stream = input.streams[0]!;
  using decoder = await openDecoder(stream);
  const codec = Codec.findEncoderByName(codecName as FFVideoEncoder)!;
  using encoder = new CodecContext();
  encoder.allocContext3(codec);
  const { codecpar, timeBase } = stream;
  // Packets keep the generator's time base, so nothing is converted before `write`.
  encoder.timeBase = timeBase;
  encoder.width = codecpar.width;
  encoder.height = codecpar.height;
  if (codecpar.width > 0) encoder.pixelFormat = AV_PIX_FMT_YUV420P;
  else {
    // This has to agree with the format that the filter below is told to deliver.
    encoder.sampleFormat = codecName === "dca" ? AV_SAMPLE_FMT_S32 : AV_SAMPLE_FMT_FLTP;
    encoder.sampleRate = codecpar.sampleRate;
    encoder.channelLayout = hasSixChannels ? AV_CHANNEL_LAYOUT_5POINT1 : AV_CHANNEL_LAYOUT_STEREO;
  }
  // The codec's setup data then lies in the parameters instead of the stream, where containers
  // such as MP4 and Matroska expect it.
  encoder.setFlags(AV_CODEC_FLAG_GLOBAL_HEADER);
  FFmpegError.throwIfError(await encoder.open2(codec, Dictionary.fromObject(options)), codecName);

  const packets: Packet[] = [];
  using raw = new Packet();
  raw.alloc();
  using frame = new Frame();
  frame.alloc();
  // One frame may give no packet or several, as B-frames make the encoder hold pictures back. So
  // it is emptied after each frame until it reports a negative code, and the packet made for that
  // last try is freed. Null makes it give up what it still holds.
  const encode = async (picture: Frame | null) => {
    FFmpegError.throwIfError(await encoder.sendFrame(picture), codecName);
    for (;;) {
      const packet = new Packet();
      packet.alloc();
      if ((await encoder.receivePacket(packet)) < 0) return packet.free();
      packets.push(packet);
    }
  };
  // Many audio encoders take only frames of a fixed size, 1024 samples for AAC, so the sound is
  // cut anew. The size is known only once the encoder is open.
  const shape =
    codecpar.width > 0
      ? "format=yuv420p"
      : `aformat=sample_fmts=${codecName === "dca" ? "s32" : "fltp"}:channel_layouts=${hasSixChannels ? "5.1" : "stereo"},asetnsamples=n=${encoder.frameSize}`;
  using filter = FilterAPI.create(shape);
  const encodeFiltered = async () => {
    for (let next = await filter.receive(); next instanceof Frame; next = await filter.receive()) {
      // A type left over from the decoder would be an order to the encoder; without one, `g` and
      // `bf` decide.
      next.pictType = AV_PICTURE_TYPE_NONE;
      await encode(next);
      next.free();
    }
  };
  while ((await input.readFrame(raw)) >= 0) {
    await decoder.sendPacket(raw);
    raw.unref();
    while ((await decoder.receiveFrame(frame)) >= 0) {
      frame.timeBase = timeBase;
      await filter.process(frame);
      await encodeFiltered();
    }
  }
  // The filter is drained before the encoder, because its last frames must still be encoded. After
  // the null below, the encoder accepts no more.
  await filter.process(null);
  await encodeFiltered();
  await encode(null);
  const parameters = new CodecParameters();
  parameters.alloc();
  FFmpegError.throwIfError(parameters.fromContext(encoder), "parameters");
  await input.closeInput();
  return { parameters, timeBase, packets };
}

function subtitleParameters(codec: AVCodecID): CodecParameters {
  const parameters = new CodecParameters();
  parameters.alloc();
  parameters.codecType = AVMEDIA_TYPE_SUBTITLE;
  parameters.codecId = codec;
  return parameters;
}

/**
 * Times are in milliseconds, so the track needs the time base `milliseconds`. Each packet is
 * marked as a key, as none depends on another.
 */
function packetOf(data: Buffer, startMs: number, durationMs: number): Packet {
  const packet = new Packet();
  packet.alloc();
  packet.data = data;
  packet.flags = AV_PKT_FLAG_KEY;
  packet.pts = BigInt(startMs);
  packet.dts = packet.pts;
  packet.duration = BigInt(durationMs);
  return packet;
}

/** An opaque red rectangle of 20 by 4 at 150,100 in a picture of 320 by 180, or nothing. */
function pgsPicture(shows: boolean): Buffer {
  // A segment is its type, its length in two bytes with the high one first, and its content.
  const segment = (type: number, ...bytes: number[]) => [type, bytes.length >> 8, bytes.length & 255, ...bytes];
  const place = [0, 0, 0, 0, 0, 150, 0, 100];
  const line = [0, 0x80 | 20, 1, 0, 0];
  const points = [...line, ...line, ...line, ...line];
  const head = [1, 64, 0, 180, 0x10, 0, 0, 0x80, 0, 0];
  // Without a picture only the first and last segments remain. In the third, the length counts the
  // four bytes of width and height too: 20 for the points and 4 make 24.
  return Buffer.from([
    ...segment(0x16, ...head, ...(shows ? [1, ...place] : [0])),
    ...(shows ? segment(0x14, 0, 0, 1, 81, 240, 90, 255) : []),
    ...(shows ? segment(0x15, 0, 0, 0, 0xc0, 0, 0, points.length + 4, 0, 20, 0, 4, ...points) : []),
    ...segment(0x80),
  ]);
}

async function write({ path, seconds, repeats = 1, format = {} }: TestMedia, tracks: Track[]): Promise<void> {
  const output = new FormatContext();
  FFmpegError.throwIfError(output.allocOutputContext2(null, null, path), path);
  for (const { parameters, timeBase, language, mark } of tracks) {
    const stream = output.newStream();
    FFmpegError.throwIfError(parameters.copy(stream.codecpar), "parameters");
    // A tag from elsewhere may not suit this container; with zero the muxer picks its own.
    stream.codecpar.codecTag = 0;
    stream.timeBase = timeBase;
    if (language !== undefined) stream.metadata = Dictionary.fromObject({ language });
    if (mark !== undefined) stream.setDisposition(mark);
  }
  // Playlists open their files themselves
  if (!path.endsWith(".m3u8")) FFmpegError.throwIfError(await output.openOutput(), path);
  // Writing the header may change the time bases of the streams, so the loop below reads them from
  // the output afterwards.
  FFmpegError.throwIfError(await output.writeHeader(Dictionary.fromObject(format)), path);
  // In seconds, so that tracks can be compared: 50 at 1/25 and 2000 at 1/1000 are both 2. The
  // decoding time counts, as B-frames are stored in another order than they show.
  const timeOf = (packet: Packet, { timeBase }: Track) => (Number(packet.dts) * timeBase.num) / timeBase.den;
  const queue = tracks.flatMap((track, index) =>
    track.packets.map((packet) => ({ packet, index, at: timeOf(packet, track) })),
  );
  queue.sort((a, b) => a.at - b.at);
  for (let repeat = 0; repeat < repeats; repeat++) {
    for (const { packet, index } of queue) {
      const { timeBase } = tracks[index]!;
      // The queue serves every repeat, so shifting and rescaling are done on a copy.
      using copy = packet.clone()!;
      // The second round of a 4-second film moves by 100 at 1/25 and by 192000 at 1/48000.
      // Rounding is needed because `BigInt` throws on fractions.
      const shift = BigInt(Math.round((repeat * seconds * timeBase.den) / timeBase.num));
      copy.dts += shift;
      copy.pts += shift;
      copy.streamIndex = index;
      copy.rescaleTs(timeBase, output.streams[index]!.timeBase);
      FFmpegError.throwIfError(output.interleavedWriteFrameSync(copy), path);
    }
  }
  for (const { packet } of queue) packet.free();
  FFmpegError.throwIfError(await output.writeTrailer(), path);
  await output.closeOutput();
  output.freeContext();
}
