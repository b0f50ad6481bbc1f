/** A pasted key without what comes along by accident: blanks, quotes, invisible characters, "Bearer". */
export function normalizeGatewayKey(text: string): string {
  return text
    .replace(/[\u200b-\u200d\ufeff]/g, '')
    .trim()
    .replace(/^Bearer\s+/i, '')
    .replace(/^(["'])(.*)\1$/s, '$2')
    .trim();
}

/**
 * False for texts that would replace a working key by something that can't be one: a key shown masked, a sentence,
 * several lines. The empty text removes a key.
 */
export function isStorableKey(text: string): boolean {
  return /^[\x21-\x7e]*$/.test(normalizeGatewayKey(text)) && !/\*{3}|\.{3}/.test(text);
}

/** What is typed into an address's field and is none. An empty field means the usual address. */
export const isNoAddress = (text: string) => text.trim() !== '' && !normalizeEndpoint(text, '');
export const noAddressText = '请填写以 http:// 或 https:// 开头的地址';

/** A gateway's base address without closing slashes; `fallback` for what is no web address. */
export function normalizeEndpoint(text: string, fallback: string): string {
  const address = text.trim().replace(/\/+$/, '');
  return /^https?:\/\/[^\s/]/i.test(address) && URL.canParse(address) ? address : fallback;
}
