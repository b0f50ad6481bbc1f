/** The bytes of a base64 data URL whose type fits `kind`; nothing for any other text. */
export function parseMediaDataUrl(
  text: unknown,
  kind: 'image' | 'video' | 'audio',
): { bytes: Buffer; mimeType: string } | undefined {
  if (typeof text !== 'string') return undefined;
  const comma = text.indexOf(',');
  const [, type = ''] = /^data:([^;,]+)(?:;[^;,]+)*;base64$/i.exec(text.slice(0, comma)) ?? [];
  const mimeType = type.toLowerCase();
  // Some services send media without saying what it is.
  if (!mimeType.startsWith(`${kind}/`) && mimeType !== 'application/octet-stream') return undefined;
  const bytes = Buffer.from(text.slice(comma + 1), 'base64');
  return bytes.length > 0 ? { bytes, mimeType } : undefined;
}
