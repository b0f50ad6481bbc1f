/**
 * The bytes of a field that a page sent, or nothing when they are no bytes. Handlers treat nothing and an empty buffer
 * alike. Beside byte arrays it takes lists of numbers and `{ type: 'Buffer', data }`, as JSON writes a buffer.
 */
export function bytesFromPayload(payload: unknown): Buffer | undefined {
  if (Buffer.isBuffer(payload)) return payload;
  if (ArrayBuffer.isView(payload)) return Buffer.from(payload.buffer, payload.byteOffset, payload.byteLength);
  if (payload instanceof ArrayBuffer) return Buffer.from(payload);
  if (Array.isArray(payload)) return payload.every(isByte) ? Buffer.from(payload) : undefined;
  if (payload && typeof payload === 'object' && 'type' in payload && payload.type === 'Buffer') {
    return 'data' in payload && Array.isArray(payload.data) ? bytesFromPayload(payload.data) : undefined;
  }
  return undefined;
}

function isByte(value: unknown): boolean {
  return Number.isInteger(value) && (value as number) >= 0 && (value as number) <= 255;
}

/** For handlers without a message of their own for missing bytes. */
export function requireBytes(payload: unknown): Buffer {
  const bytes = bytesFromPayload(payload);
  if (!bytes?.length) throw new Error('No data');
  return bytes;
}
