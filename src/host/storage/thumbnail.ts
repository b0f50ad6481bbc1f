/** A data URL of the picture, scaled down to fit `maxSize`; a smaller one keeps its bytes. */
export async function makeThumbnail(bytes: Uint8Array, maxSize = 800, mime = 'image/png'): Promise<string> {
  // Loaded with the first picture: its library would slow down the start.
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
