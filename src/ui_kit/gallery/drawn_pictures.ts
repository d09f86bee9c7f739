/** A made-up poster or still, always the same for one address. */
export async function drawPicture(url: string): Promise<Uint8Array> {
  // Since the function is async, this throw becomes a rejected promise, which startStandIns turns
  // into an answer with an error text and no bytes.
  if (url.includes("missing")) throw new Error("There is no such picture");
  const isWide = url.includes("wide");
  const [width, height] = isWide ? [400, 225] : [220, 330];
  // Seeded by the address alone, so the picture stays the same only while the random() calls below
  // keep their number and order.
  const random = randomFrom(url);
  const hue = random() * 360;
  const canvas = new OffscreenCanvas(width, height);
  const context = canvas.getContext("2d")!;

  const sky = context.createLinearGradient(0, 0, 0, height);
  sky.addColorStop(0, `hsl(${hue} 60% 14%)`);
  sky.addColorStop(0.65, `hsl(${hue + 30} 65% 44%)`);
  sky.addColorStop(1, `hsl(${hue + 55} 85% 68%)`);
  context.fillStyle = sky;
  context.fillRect(0, 0, width, height);

  context.fillStyle = `hsl(${hue + 60} 90% 85% / 0.9)`;
  context.beginPath();
  // The centre falls between 25% and 75% of the width and 30% and 50% of the height. An end angle
  // of 7 is more than a full turn, so the circle closes.
  context.arc(width * (0.25 + random() * 0.5), height * (0.3 + random() * 0.2), width * (0.08 + random() * 0.14), 0, 7);
  context.fill();

  for (let layer = 0; layer < 4; layer++) {
    // Later layers cover earlier ones: lightness falls 30, 23, 16, 9 while the base level sinks
    // from 55% to 85% of the height.
    context.fillStyle = `hsl(${hue - 10 + layer * 4} 45% ${30 - layer * 7}%)`;
    context.beginPath();
    context.moveTo(0, height);
    const level = height * (0.55 + layer * 0.1);
    const [a, b, shift] = [1 + random() * 2, 3 + random() * 4, random() * 7];
    // Both widths, 400 and 220, are multiples of 4, so the last point lies on the right edge.
    for (let x = 0; x <= width; x += 4) {
      const wave = Math.sin((x / width) * a * 3 + shift) * 0.06 + Math.sin((x / width) * b * 3 + shift) * 0.025;
      context.lineTo(x, level + wave * height);
    }
    context.lineTo(width, height);
    context.fill();
  }
  const blob = await canvas.convertToBlob({ type: "image/jpeg", quality: 0.8 });
  return new Uint8Array(await blob.arrayBuffer());
}

/**
 * Hashes the text into a seed, then steps it by multiplication and remainder. For "a" the seed is
 * 7 * 31 + 97 = 314, and the first number is 314 * 16807 / 2147483647, about 0.0025. Results stay
 * below 1, and the products are small enough for exact integers in a double.
 */
function randomFrom(text: string): () => number {
  let state = 7;
  for (const letter of text) state = (state * 31 + letter.charCodeAt(0)) % 2147483647;
  return () => {
    state = (state * 16807) % 2147483647;
    return state / 2147483647;
  };
}
