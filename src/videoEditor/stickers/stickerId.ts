/**
 * Builds and splits sticker ids of the form "provider:value". The first colon parts them, so
 * 'custom:a:b' has the value 'a:b', while ':a' and 'flags:' are no ids. readStickerId returns null
 * for such text and suits input that may be anything; parseStickerId throws instead, with a
 * message of its own for blank text.
 */
export interface StickerIdParts {
  providerId: string;
  providerValue: string;
}

export const buildStickerId = ({ providerId, providerValue }: StickerIdParts) =>
  `${providerId}:${providerValue}`;

export const buildCustomStickerId = ({ uid }: { uid: string }) =>
  buildStickerId({ providerId: 'custom', providerValue: uid });

/** Null for a text that is no sticker id. The value may hold colons of its own. */
export function readStickerId(stickerId: string): StickerIdParts | null {
  const text = stickerId.trim();
  const colon = text.indexOf(':');
  if (colon <= 0 || colon === text.length - 1) return null;
  return { providerId: text.slice(0, colon).trim(), providerValue: text.slice(colon + 1).trim() };
}

export function parseStickerId(stickerId: string): StickerIdParts {
  const parts = readStickerId(stickerId);
  if (parts) return parts;
  throw new Error(
    stickerId.trim()
      ? `贴纸 ID 格式无效："${stickerId}"，应为 "provider:value" 格式。`
      : '贴纸 ID 不能为空字符串',
  );
}
