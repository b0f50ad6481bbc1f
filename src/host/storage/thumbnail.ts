const byteOrderMark = [0xef, 0xbb, 0xbf];

/** Markup after any number of blanks, or packed markup. */
function isVector(bytes: Uint8Array): boolean {
  if (bytes[0] === 0x1f && bytes[1] === 0x8b) return true;
  const start = byteOrderMark.every((byte, at) => bytes[at] === byte) ? byteOrderMark.length : 0;
  const first = bytes.find((byte, at) => at >= start && !/\s/.test(String.fromCharCode(byte)));
  return first === '<'.charCodeAt(0);
}

/** A data URL of the picture, scaled down to fit `maxSize`; a smaller one keeps its bytes. */
export async function makeThumbnail(bytes: Uint8Array, maxSize = 800, mime = 'image/png'): Promise<string> {
  // A vector picture can be made to take hours, and would hold the host. `toBitmap` is for them.
  if (isVector(bytes)) throw new Error('unsupported-format');
  // The library loads with the first picture, since it would slow down the start.
  const { default: sharp } = await import('sharp');
  try {
    // Cameras store a picture lying on its side, with a note on how to turn it.
    const picture = sharp(bytes, { failOn: 'none' }).autoOrient();
    const { autoOrient: shown } = await picture.metadata();
    if (shown.width > maxSize || shown.height > maxSize) {
      const small = picture.resize(maxSize, maxSize, { fit: 'inside' }).jpeg({ quality: 85 });
      return dataUrl('image/jpeg', await small.toBuffer());
    }
  } catch {
    throw new Error('unsupported-format');
  }
  return dataUrl(mime.startsWith('image/') ? mime : 'image/png', bytes);
}

function dataUrl(mimeType: string, bytes: Uint8Array): string {
  return `data:${mimeType};base64,${Buffer.from(bytes).toString('base64')}`;
}
