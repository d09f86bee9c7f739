export interface DecodedPicture {
  readonly address: string;
  /** Of the decoded picture in memory. */
  readonly byteSize: number;
  /** Gives the address back; a picture that already shows stays. */
  release(): void;
}

const longestWaitMs = 100;

/** Decodes off the main path, so that showing the picture costs no frame. */
export async function decodePicture(bytes: Uint8Array): Promise<DecodedPicture> {
  await idleMoment();
  const type = bytes[0] === 0x3c ? "image/svg+xml" : "";
  const address = URL.createObjectURL(new Blob([bytes as Uint8Array<ArrayBuffer>], { type }));
  const image = new Image();
  image.src = address;
  try {
    await image.decode();
  } catch (error) {
    URL.revokeObjectURL(address);
    throw error;
  }
  const byteSize = image.naturalWidth * image.naturalHeight * 4;
  return { address, byteSize, release: () => URL.revokeObjectURL(address) };
}

/** Pictures come by the row; what the viewer does meanwhile goes first. */
function idleMoment(): Promise<unknown> | undefined {
  if (!("requestIdleCallback" in globalThis)) return undefined;
  return new Promise((resolve) => requestIdleCallback(resolve, { timeout: longestWaitMs }));
}
