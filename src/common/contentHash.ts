/** The lower-case hexadecimal SHA-256 of a file's bytes, which names it in the asset store. */
export function isContentHash(text: string): boolean {
  return /^[a-f0-9]{64}$/.test(text);
}

export function toHex(bytes: ArrayBuffer | Uint8Array): string {
  return Array.from(new Uint8Array(bytes), byte => byte.toString(16).padStart(2, '0')).join('');
}

/** For bytes that are in memory already. The host hashes files as streams instead. */
export async function sha256Hex(data: BufferSource | Blob): Promise<string> {
  const bytes = data instanceof Blob ? await data.arrayBuffer() : data;
  return toHex(await crypto.subtle.digest('SHA-256', bytes));
}

export const sha256OfText = (text: string): Promise<string> => sha256Hex(new TextEncoder().encode(text));
