/** How the base64 text of an image file begins, by its type. */
const base64Beginnings: readonly [beginning: string, mimeType: string][] = [
  ['iVBORw0KGgo', 'image/png'],
  ['/9j/', 'image/jpeg'],
  ['UklGR', 'image/webp'],
  ['R0lGOD', 'image/gif'],
  ['Qk', 'image/bmp'],
];

/**
 * The type of a text that is nothing but an image's base64. Looks at the beginning only: pictures are texts of many
 * megabytes, and the page reads them between two frames.
 */
export function bareBase64ImageType(text: string): string | undefined {
  const beginning = text.slice(0, 256).trim();
  if (beginning.length < 64 || !/^[A-Za-z0-9+/=\s]+$/.test(beginning)) return undefined;
  return base64Beginnings.find(([start]) => beginning.startsWith(start))?.[1];
}

/** A data address of base64 image data; `format` is the type that the upstream names: "webp", "jpg". */
export function base64ToImageUrl(base64: string, format?: string): string {
  if (base64.startsWith('data:')) return base64;
  const named =
    format &&
    `image/${format
      .toLowerCase()
      .replace(/^image\//, '')
      .replace(/^jpg$/, 'jpeg')}`;
  return `data:${named || (bareBase64ImageType(base64) ?? 'image/png')};base64,${base64.trim()}`;
}

/** The address of the image that a model's text answer gives, in whichever way it does. */
export function extractImageUrlFromText(text: string): string | undefined {
  if (text.startsWith('data:image/')) return text.trim();
  if (bareBase64ImageType(text)) return base64ToImageUrl(text);
  return (
    /!\[[^\]]*\]\(\s*(https?:\/\/[^\s)"]+)/.exec(text)?.[1] ??
    /https?:\/\/[^\s)"]+/.exec(text)?.[0] ??
    /data:image\/[^\s)"]+/.exec(text)?.[0]
  );
}

export type MediaLogSummary =
  | { kind: 'missing' }
  | { kind: 'data-url'; mimeType: string; base64Length: number }
  | { kind: 'remote-url' | 'raw'; length: number; prefix: string };

/** What a log says about a media text, whose data would fill it. */
export function describeMediaForLog(text: string | undefined): MediaLogSummary {
  if (!text) return { kind: 'missing' };
  if (text.startsWith('data:image/')) {
    const mimeType = /^data:([^;,]+)/.exec(text)?.[1] ?? 'image/unknown';
    return { kind: 'data-url', mimeType, base64Length: text.length - text.indexOf(',') - 1 };
  }
  const kind = /^https?:\/\//.test(text) ? 'remote-url' : 'raw';
  return { kind, length: text.length, prefix: text.slice(0, 120) };
}
