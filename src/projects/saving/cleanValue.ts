import { mapList, mapRecord } from '@/canvas/model/lists';
import { fieldsHolding } from '@/canvas/model/nodeFields';
import { unsafeKeys } from '@/canvas/model/patchData';
import type { PersistedMedia } from './embeddedMedia';

/** Embedded media that stay text: what the user wrote, and what only looks like a medium. */
const textFields = new Set(fieldsHolding('text', 'words'));

const deepest = 40;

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

const cleanRecord = <Value extends object>(record: Value, depth: number, fileOf: FileOfMedium): Value =>
  mapRecord(record, (value, key) => (unsafeKeys.has(key) ? undefined : clean(value, key, depth + 1, fileOf)));

/** Undefined for what can't be stored. In a list the other items keep their places. */
function clean(value: unknown, field: string, depth: number, fileOf: FileOfMedium): unknown {
  if (depth > deepest) return undefined;
  if (typeof value === 'string') return cleanText(value, field, fileOf);
  if (typeof value === 'function' || typeof value === 'symbol' || typeof value === 'bigint') return undefined;
  if (value === null || typeof value !== 'object') return value;
  if (Array.isArray(value)) return mapList(value, item => clean(item, field, depth + 1, fileOf));
  if (Object.getPrototypeOf(value) === Object.prototype) return cleanRecord(value, depth, fileOf);
  if (value instanceof Date) return Number.isNaN(value.getTime()) ? undefined : value.toISOString();
  if (value instanceof Blob || (typeof Node !== 'undefined' && value instanceof Node)) return undefined;
  return cleanRecord(value, depth, fileOf);
}

/**
 * The record as it can be stored: without functions, blobs and page elements, dates as text, embedded media as the
 * addresses of their files. A record that can be stored as it is comes back itself.
 */
export const cleanForStorage = <Value extends object>(record: Value, fileOf: FileOfMedium): Value =>
  cleanRecord(record, 0, fileOf);
