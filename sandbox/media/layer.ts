import type { ReadSent } from './sent';

type Box = [x1: number, y1: number, x2: number, y2: number];

export interface LayerWish {
  source?: string;
  /** The longest side of the whole picture. */
  edge: number;
  /** Cuts this out, in thousandths. Without it the whole picture is made. */
  box?: Box;
  /** The places that are painted over. */
  holes?: Box[];
}

/** A layer of a picture that was sent: a thing with a round outline and a soft edge, or the ground behind all things. */
export async function makeLayer(
  { source, edge, box, holes = [] }: LayerWish,
  read: ReadSent,
): Promise<Buffer> {
  const { default: sharp } = await import('sharp');
  const sent = await read(source);
  if (!sent) throw new Error('the picture that was sent is gone');
  const picture = await sharp(sent)
    .resize(edge, edge, { fit: 'inside' })
    .ensureAlpha()
    .png({ compressionLevel: 1 })
    .toBuffer({ resolveWithObject: true });
  const { width, height } = picture.info;
  const toPixels = ([x1, y1, x2, y2]: Box) => {
    const [left, top] = [Math.floor((x1 * width) / 1000), Math.floor((y1 * height) / 1000)];
    return {
      left,
      top,
      width: Math.max(1, Math.round((x2 * width) / 1000) - left),
      height: Math.max(1, Math.round((y2 * height) / 1000) - top),
    };
  };
  /** Things are ovals, here as in the hole that they leave. */
  const roundOff = ({ width, height }: ReturnType<typeof toPixels>, image: Buffer) => {
    const mask = `<svg width="${width}" height="${height}"><ellipse cx="50%" cy="50%" rx="48%" ry="48%"/></svg>`;
    return sharp(image)
      .composite([{ input: Buffer.from(mask), blend: 'dest-in' }])
      .png()
      .toBuffer();
  };
  if (box) {
    const place = toPixels(box);
    return roundOff(place, await sharp(picture.data).extract(place).png().toBuffer());
  }
  const patches = await Promise.all(
    holes.map(async hole => {
      const place = toPixels(hole);
      const blurred = await sharp(picture.data).extract(place).blur(40).png().toBuffer();
      return {
        input: await roundOff(place, blurred),
        left: place.left,
        top: place.top,
        blend: 'atop' as const,
      };
    }),
  );
  return sharp(picture.data).composite(patches).png().toBuffer();
}
