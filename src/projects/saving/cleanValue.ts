import { fieldsHolding } from '@/canvas/model/nodeFields';
import { unsafeKeys } from '@/canvas/model/patchData';
import type { PersistedMedia } from './embeddedMedia';

/** Embedded media that stay text: what the user wrote, and what only looks like a medium. */
const textFields = new Set(fieldsHolding('text', 'words'));

const deepest = 40;
const omitted = Symbol('omitted');

/** The file that an embedded medium has become, if it has. */
export type FileOfMedium = (dataUrl: string, field: string) => PersistedMedia | undefined;

export function isEmbeddedMedia(value: unknown): value is string {
  return (
    typeof value === 'string' &&
    value[4] === ':' &&
    /^data:(image|video|audio)\/[a-z\d.+-]+;base64,/i.test(value)
  );
}

function cleanText(text: string, field: string, fileOf: FileOfMedium): string {
  if (!isEmbeddedMedia(text) || textFields.has(field)) return text;
  return fileOf(text, field)?.assetUrl ?? text;
}

function cleanList(list: unknown[], field: string, depth: number, fileOf: FileOfMedium): unknown[] {
  let copy: unknown[] | undefined;
  for (const [index, item] of list.entries()) {
    const cleaned = clean(item, field, depth + 1, fileOf);
    // The other items keep their places.
    const kept = cleaned === omitted ? undefined : cleaned;
    if (kept === item) continue;
    copy ??= [...list];
    copy[index] = kept;
  }
  return copy ?? list;
}

function cleanRecord(record: object, depth: number, fileOf: FileOfMedium): object {
  let copy: Record<string, unknown> | undefined;
  for (const key of Object.keys(record)) {
    const item = (record as Record<string, unknown>)[key];
    const cleaned = unsafeKeys.has(key) ? omitted : clean(item, key, depth + 1, fileOf);
    if (cleaned === item) continue;
    copy ??= { ...record };
    if (cleaned === omitted) delete copy[key];
    else copy[key] = cleaned;
  }
  return copy ?? record;
}

function clean(value: unknown, field: string, depth: number, fileOf: FileOfMedium): unknown {
  if (depth > deepest) return omitted;
  if (typeof value === 'string') return cleanText(value, field, fileOf);
  if (typeof value === 'function' || typeof value === 'symbol' || typeof value === 'bigint') return omitted;
  if (value === null || typeof value !== 'object') return value;
  if (Array.isArray(value)) return cleanList(value, field, depth, fileOf);
  if (Object.getPrototypeOf(value) === Object.prototype) return cleanRecord(value, depth, fileOf);
  if (value instanceof Date) return Number.isNaN(value.getTime()) ? omitted : value.toISOString();
  if (value instanceof Blob || (typeof Node !== 'undefined' && value instanceof Node)) return omitted;
  return cleanRecord(value, depth, fileOf);
}

/**
 * The record as it can be stored: without functions, blobs and page elements, dates as text, embedded media as the
 * addresses of their files. A record that can be stored as it is comes back itself.
 */
export function cleanForStorage<Value extends object>(record: Value, fileOf: FileOfMedium): Value {
  return cleanRecord(record, 0, fileOf) as Value;
}
