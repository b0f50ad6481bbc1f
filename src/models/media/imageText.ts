import { isWebAddress } from '@/common/webAddress';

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
function bareBase64ImageType(text: string): string | undefined {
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

/** Names of files may hold brackets; a sentence's own brackets and Chinese punctuation end an address. */
const webAddress = 'https?://(?:\\([^\\s()]*\\)|[^\\s()"<>，。；、！？）」』】])+';
const pictureInBrackets = new RegExp(`!\\[[^\\]]*\\]\\(\\s*(${webAddress})`);
const addresses = new RegExp(webAddress, 'g');
const ending = '\\.(?:png|jpe?g|webp|gif|bmp|avif|mp4|mov|webm)';
/** A text that is an address and nothing else. It may contain blanks only if it ends in a file's name. */
const wholeAddress = new RegExp(
  `^(?:${webAddress}|https?://[^\\n"]*${ending}(?:\\?\\S*)?)(?<![.,;:!?*\`])$`,
  'i',
);
/** A file, a folder of media, or a signature: a model that refuses links to its terms too. */
const looksLikeMedium = new RegExp(
  `${ending}(?![a-z])|/(?:images?|img|files?|media|outputs?|results?)/|[?&](?:x-|sign|token|expires)`,
  'i',
);

/** The addresses in a text, without the marks that end a sentence or set them apart. Those in brackets stand exact. */
const addressesIn = (text: string) =>
  Array.from(text.matchAll(addresses), ({ 0: address, index }) => {
    const before = text.charAt(index - 1);
    if (before === '(') return address;
    return address.replace(before === '_' ? /[.,;:!?*`_]+$/ : /[.,;:!?*`]+$/, '');
  });

/** The address of the image that a model's answer gives, in whichever way it does. */
export function extractImageUrlFromText(text: string): string | undefined {
  if (text.startsWith('data:image/')) return text.trim();
  if (bareBase64ImageType(text)) return base64ToImageUrl(text);
  const whole = text.length < 8000 ? text.trim() : '';
  if (wholeAddress.test(whole) && whole.lastIndexOf('http') === 0) return whole.replaceAll(' ', '%20');
  return (
    pictureInBrackets.exec(text)?.[1] ??
    addressesIn(text).find(address => looksLikeMedium.test(address)) ??
    /data:image\/[^\s)"]+/.exec(text)?.[0]
  );
}

export type MediaLogSummary =
  | { kind: 'missing' }
  | { kind: 'data-url'; mimeType: string; base64Length: number }
  | { kind: 'remote-url' | 'raw'; length: number; prefix: string };

/** A short description of a media text for the log, which its data would fill. */
export function describeMediaForLog(text: string | undefined): MediaLogSummary {
  if (!text) return { kind: 'missing' };
  if (text.startsWith('data:image/')) {
    const mimeType = /^data:([^;,]+)/.exec(text)?.[1] ?? 'image/unknown';
    return { kind: 'data-url', mimeType, base64Length: text.length - text.indexOf(',') - 1 };
  }
  const kind = isWebAddress(text) ? 'remote-url' : 'raw';
  return { kind, length: text.length, prefix: text.slice(0, 120) };
}
