import { AV_PIX_FMT_RGBA, AV_PIX_FMT_YUV420P, SoftwareScaleContext, SWS_BILINEAR } from "node-av";

/**
 * How encoders want a picture: its light row by row, then two planes of colour with a value for every four pixels, all in
 * one piece.
 */
export class Planes {
  readonly width: number;
  readonly height: number;
  /** Bytes of a row of light, and of a row of colour. */
  readonly rows: readonly [number, number];
  /** Where each plane begins, and the end of the last. */
  readonly begins: readonly [number, number, number, number];
  #scaler = new SoftwareScaleContext();

  constructor({ width, height }: { width: number; height: number }) {
    const half = Math.ceil(width / 2);
    const [light, colour] = [width * height, half * Math.ceil(height / 2)];
    this.width = width;
    this.height = height;
    this.rows = [width, half];
    this.begins = [0, light, light + colour, light + 2 * colour];
    this.#scaler.getContext(width, height, AV_PIX_FMT_RGBA, width, height, AV_PIX_FMT_YUV420P, SWS_BILINEAR);
  }

  black(): Buffer {
    return Buffer.alloc(this.begins[3], 128).fill(16, 0, this.begins[1]);
  }

  /** From red, green, blue and opacity of each pixel. */
  convert(pixels: Buffer): Buffer {
    const { width, height } = this;
    const picture = Buffer.alloc(this.begins[3]);
    const planes = [0, 1, 2].map((plane) => picture.subarray(this.begins[plane], this.begins[plane + 1]));
    const [light, colour] = this.rows;
    this.#scaler.scaleSync([pixels], [width * 4], 0, height, planes, [light, colour, colour]);
    return picture;
  }

  free(): void {
    this.#scaler.freeContext();
  }
}
