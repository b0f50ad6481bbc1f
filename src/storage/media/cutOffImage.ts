/** A picture whose file ends early. Decoders that forgive this fill the rest with grey, or with its top again. */
export class CutOffImageError extends Error {
  constructor() {
    super('图片文件不完整');
  }
}

/** How a PNG and a JPEG begin and end, in hexadecimal. */
const formats = [
  { start: '89504e47', end: '49454e44ae426082' },
  { start: 'ffd8ff', end: 'ffd9' },
];

async function hexOf(bytes: Blob): Promise<string> {
  const values = new Uint8Array(await bytes.arrayBuffer());
  return Array.from(values, value => value.toString(16).padStart(2, '0')).join('');
}

/** Whether a picture that failed to decode was cut off. Whole ones may carry more behind their end, as phone photos do. */
export async function lacksItsEnd(image: Blob): Promise<boolean> {
  const [head, tail] = await Promise.all([hexOf(image.slice(0, 4)), hexOf(image.slice(-8))]);
  return formats.some(({ start, end }) => head.startsWith(start) && !tail.endsWith(end));
}
