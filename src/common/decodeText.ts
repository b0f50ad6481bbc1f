const count = (text: string, pattern: RegExp): number => text.match(pattern)?.length ?? 0;

/**
 * A text file of unknown encoding: by its byte order mark; else UTF-8, though some of it may be damaged; else what Chinese
 * editions of Windows write.
 */
export function decodeText(bytes: Uint8Array): string {
  if (bytes[0] === 0xff && bytes[1] === 0xfe) return new TextDecoder('utf-16le').decode(bytes);
  if (bytes[0] === 0xfe && bytes[1] === 0xff) return new TextDecoder('utf-16be').decode(bytes);
  const text = new TextDecoder().decode(bytes);
  if (bytes[0] === 0xef && bytes[1] === 0xbb && bytes[2] === 0xbf) return text;
  // Another encoding leaves hardly a character beyond ASCII that can be read.
  const isOther = count(text, /\ufffd/g) > count(text, /[^\0-\x7f\ufffd]/g);
  return isOther ? new TextDecoder('gb18030').decode(bytes) : text;
}
