/*
 * Composes tunes out of sine waves and encodes them so that their packets can be repeated without
 * a seam. makeSound takes one round from compose, which lays soft chords and plucked notes into
 * separate pairs of arrays at half the rate, gives only the plucked ones an echo, mixes both and
 * has interleave bring them to the full rate. Tones, echoes, the doubling of the rate and the
 * encoded pieces run over the end into the beginning, and each of them has to, or the seam would
 * be heard.
 */
import {
  AV_CHANNEL_LAYOUT_STEREO,
  AV_SAMPLE_FMT_FLT,
  type CodecParameters,
  Encoder,
  FF_ENCODER_AAC,
  FF_ENCODER_EAC3,
  Frame,
  type Packet,
} from "node-av";
import { parametersOf } from "./container.ts";
import { setOptions } from "./encoder_options.ts";
import { scatter } from "./scenes/drawing.ts";

export const sampleRate = 48000;
const chordSeconds = 4;

/** Roots in semitones above A2 with the steps of their chords. */
const minor = [0, 3, 7, 12];
const major = [0, 4, 7, 12];
const tunes = [
  {
    chords: [
      [0, minor],
      [-4, major],
      [3, major],
      [-2, major],
      [0, minor],
      [5, minor],
      [-4, major],
      [-2, major],
    ],
    seed: 5,
  },
  {
    chords: [
      [3, major],
      [-2, major],
      [0, minor],
      [-4, major],
      [3, major],
      [7, minor],
      [-4, major],
      [-2, major],
    ],
    seed: 11,
  },
  {
    chords: [
      [5, major],
      [0, minor],
      [2, minor],
      [-2, major],
      [5, major],
      [7, major],
      [2, minor],
      [-2, major],
    ],
    seed: 29,
  },
] as { chords: [number, number[]][]; seed: number }[];

/** Two voices that nobody takes for one another: deep plucked strings for Spanish, high bells for English. */
const voices = {
  spanish: { octave: 1, notes: 8, decay: 2.6, overtones: [1, 0.55, 0.3, 0.16], bass: 0.3 },
  english: { octave: 3, notes: 4, decay: 1.5, overtones: [1, 0, 0.12, 0.3], bass: 0.1 },
};
export type Voice = keyof typeof voices;

/** Tones are computed at half the rate: none of them comes near its limit. */
const toneRate = sampleRate / 2;
/**
 * One full wave in 4096 places: the power of two lets addTone wrap a position with a bit mask,
 * which also drops its fraction.
 */
const sine = Float32Array.from({ length: 4096 }, (_, index) => Math.sin((index / 4096) * 2 * Math.PI));

type Ears = [left: Float32Array, right: Float32Array];
/**
 * Times are in seconds. A balance of 0 is all left and 1 all right; loudness gets the time since
 * the tone began, not since the tune did.
 */
type Tone = { at: number; frequency: number; seconds: number; balance?: number; loudness: (time: number) => number };

/** What rings on past the end sounds at the beginning, so that the tune can go round. */
function addTone([left, right]: Ears, { at, frequency, seconds, balance = 0.5, loudness }: Tone): void {
  const length = Math.floor(seconds * toneRate);
  const step = (frequency / toneRate) * 4096;
  let place = Math.floor(at * toneRate) % left.length;
  let level = 0;
  for (let index = 0; index < length; index++) {
    // Loudness changes only every 32 samples, about 1.3 ms, which spares a call for each sample.
    // The 6 ms attack of a plucked note still gets nearly five steps.
    if (index % 32 === 0) level = loudness(index / toneRate);
    const value = sine[(index * step) & 4095]! * level;
    left[place]! += value * (1 - balance);
    right[place]! += value * balance;
    if (++place === left.length) place = 0;
  }
}

function withEcho(dry: Float32Array, seconds: number): Float32Array {
  const delay = Math.floor(seconds * toneRate);
  const { length } = dry;
  return dry.map((value, index) => {
    // Reads from dry, which map leaves unchanged, so that echoes don't echo again. Adding the
    // length keeps the place from going negative as long as two delays fit into the tune.
    const first = dry[(index - delay + length) % length]!;
    const second = dry[(index - 2 * delay + length) % length]!;
    return value + 0.32 * first + 0.13 * second;
  });
}

/** Both ears in turn, at the full rate. */
function interleave([left, right]: Ears): Float32Array {
  const both = new Float32Array(left.length * 4);
  for (const [side, ear] of [left, right].entries()) {
    for (let index = 0; index < ear.length; index++) {
      const value = ear[index]!;
      both[index * 4 + side] = value;
      both[index * 4 + 2 + side] = (value + ear[(index + 1) % ear.length]!) / 2;
    }
  }
  return both;
}

function compose(voice: Voice, tuneNumber: number): Float32Array {
  const { chords, seed } = tunes[tuneNumber % tunes.length]!;
  const { octave, notes, decay, overtones, bass } = voices[voice];
  const length = chords.length * chordSeconds * toneRate;
  const pads: Ears = [new Float32Array(length), new Float32Array(length)];
  const plucked: Ears = [new Float32Array(length), new Float32Array(length)];
  const pitch = (semitones: number) => 110 * 2 ** (semitones / 12);
  const next = scatter(seed);
  chords.forEach(([root, steps], bar) => {
    const start = bar * chordSeconds;
    // A chord sounds for 6.4 s though the next begins after 4, so the swells overlap: each is
    // loudest at 3.2 s and gone 2.4 s into the next bar.
    const seconds = chordSeconds * 1.6;
    const swell = (time: number) => Math.sin((Math.PI * time) / seconds) ** 2;
    steps.forEach((step, voiceNumber) => {
      const balance = voiceNumber % 2 === 0 ? 0.3 : 0.7;
      addTone(pads, {
        at: start,
        frequency: pitch(root + step),
        seconds,
        balance,
        loudness: (time) => 0.08 * swell(time),
      });
    });
    addTone(pads, { at: start, frequency: pitch(root - 12), seconds, loudness: (time) => 0.25 * bass * swell(time) });
    for (let note = 0; note < notes; note++) {
      // The first note of a bar is never left out and takes no number here. The tune hangs on the
      // order of the calls of next: one more or fewer shifts the numbers for the notes that
      // follow.
      if (note > 0 && next() < 0.22) continue;
      const frequency = pitch(root + steps[Math.floor(next() * steps.length)]! + 12 * octave);
      const balance = 0.3 + next() * 0.4;
      const at = start + (note * chordSeconds) / notes;
      overtones.forEach((share, overtone) => {
        if (share === 0) return;
        const fading = decay * (1 + overtone * 0.7);
        const loudness = (time: number) => share * 0.2 * Math.min(1, time * 160) * Math.exp(-time * fading);
        // After 5 / fading seconds the level is down to e^-5, under one percent, so little is cut
        // off. The highest tone is four times an English note 55 semitones up, 4 * 2637 Hz or
        // about 10.5 kHz; another octave would pass the 12 kHz that toneRate can hold.
        addTone(plucked, { at, frequency: frequency * (overtone + 1), seconds: 5 / fading, balance, loudness });
      });
    }
  });
  const echoes: Ears = [withEcho(plucked[0], 0.37), withEcho(plucked[1], 0.42)];
  pads.forEach((ear, side) => {
    for (let index = 0; index < length; index++) ear[index]! += echoes[side]![index]!;
  });
  return interleave(pads);
}

/** One round of a tune, encoded; its packets can follow each other again and again. */
export type Sound = { parameters: CodecParameters; packets: Packet[]; samplesPerPacket: number };

export type SoundCodec = "aac" | "eac3";

/** What is encoded before the round, so that its first packet already knows what comes before it. */
const runUp = 8;

export async function makeSound(voice: Voice, tune: number, codec: SoundCodec): Promise<Sound> {
  const round = compose(voice, tune);
  const encoder = await Encoder.create(codec === "aac" ? FF_ENCODER_AAC : FF_ENCODER_EAC3, {
    bitrate: codec === "aac" ? 128_000 : 192_000,
    autoFormat: true,
    autoResample: true,
    configure: (context) => setOptions(context, codec === "aac" ? { aac_coder: "fast" } : {}),
  });
  const samplesPerPacket = codec === "aac" ? 1024 : 1536;
  // Has to be a whole number, or the pieces no longer meet. Eight chords of 4 s are 1,536,000
  // samples: 1500 packets of AAC or 1000 of E-AC-3. Seven chords would give 1312.5 of AAC.
  const packetsARound = round.length / 2 / samplesPerPacket;
  const all: Packet[] = [];
  const frameLength = samplesPerPacket * 2;
  for (let number = 0; number < runUp + packetsARound + 2; number++) {
    // With AAC, number 0 reads piece 1492, number 8 piece 0, and the last two read pieces 0 and 1
    // again. Those two fill up the slice below even if the encoder holds back as many packets.
    const from = ((number - runUp + packetsARound) % packetsARound) * frameLength;
    const piece = round.subarray(from, from + frameLength);
    const frame = Frame.fromAudioBuffer(Buffer.from(piece.buffer, piece.byteOffset, piece.byteLength), {
      nbSamples: samplesPerPacket,
      format: AV_SAMPLE_FMT_FLT,
      sampleRate,
      channelLayout: AV_CHANNEL_LAYOUT_STEREO,
      timeBase: { num: 1, den: sampleRate },
      pts: BigInt(number * samplesPerPacket),
    });
    all.push(...encoder.encodeAllSync(frame));
    frame.free();
  }
  const parameters = parametersOf(encoder);
  encoder.close();
  return { parameters, packets: all.slice(runUp, runUp + packetsARound), samplesPerPacket };
}
