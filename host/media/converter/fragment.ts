/** One frame, in the order of decoding. Times in the units of its track. */
export type Sample = { time: number; duration: number; key: boolean; data: Uint8Array };

/** Samples of one track that nothing is missing between. `end` is when the next one shows. */
export type Run = { track: number; samples: readonly Sample[]; end: number };

const keyFrame = 0x02000000;
const otherFrame = 0x01010000;

/**
 * A fragment of an MP4. Frames are decoded at the times at which frames are shown, in order: so the runs of a track
 * follow each other without a gap, whatever was read before.
 */
export function writeFragment(runs: readonly Run[]): Uint8Array {
  const sizes = runs.map(({ samples }) => samples.reduce((sum, sample) => sum + sample.data.length, 0));
  const size = sizes.reduce((sum, each) => sum + each, 0);
  const fragmentWith = (dataOffset: number) => {
    let offset = dataOffset;
    const tracks = runs.map((run, position) => {
      const track = trackFragment(run, offset);
      offset += sizes[position]!;
      return track;
    });
    return box("moof", box("mfhd", words(0, 1)), ...tracks);
  };
  const head = fragmentWith(fragmentWith(0).length + 8);
  return concat([
    head,
    words(size + 8),
    ascii("mdat"),
    ...runs.flatMap(({ samples }) => samples.map(({ data }) => data)),
  ]);
}

function trackFragment({ track, samples, end }: Run, dataOffset: number): Uint8Array {
  const shown = samples.map((sample) => sample.time).sort((a, b) => a - b);
  shown.push(Math.max(end, shown.at(-1)! + 1));
  const entries = new Uint8Array(samples.length * 16);
  const view = new DataView(entries.buffer);
  samples.forEach((sample, position) => {
    const decoded = shown[position]!;
    view.setUint32(position * 16, shown[position + 1]! - decoded);
    view.setUint32(position * 16 + 4, sample.data.length);
    view.setUint32(position * 16 + 8, sample.key ? keyFrame : otherFrame);
    view.setInt32(position * 16 + 12, sample.time - decoded);
  });
  return box(
    "traf",
    // Addresses count from the outer box
    box("tfhd", words(0x020000, track)),
    box("tfdt", words(0x01000000, Math.floor(shown[0]! / 2 ** 32), shown[0]! % 2 ** 32)),
    // Version 1: signed offsets. Every sample tells duration, size, flags and offset
    box("trun", words(0x01000f01, samples.length, dataOffset), entries),
  );
}

function box(type: string, ...content: Uint8Array[]): Uint8Array {
  const size = content.reduce((sum, part) => sum + part.length, 8);
  return concat([words(size), ascii(type), ...content]);
}

function words(...values: number[]): Uint8Array {
  const bytes = new Uint8Array(values.length * 4);
  const view = new DataView(bytes.buffer);
  values.forEach((value, position) => {
    view.setUint32(position * 4, value);
  });
  return bytes;
}

function ascii(text: string): Uint8Array {
  return Buffer.from(text, "latin1");
}

function concat(parts: Uint8Array[]): Uint8Array {
  return Buffer.concat(parts);
}
