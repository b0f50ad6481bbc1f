import { createHash } from 'node:crypto';
import { portableFileName } from '@/common/fileName';

/** Whether the text is a name inside a folder, and can't lead elsewhere on any system. */
export function isPlainFileName(name: string): boolean {
  return name !== '' && name !== '.' && !name.includes('..') && !/[\\/:\0]/.test(name);
}

export const sanitizeDownloadName = (name: string): string => portableFileName(name) || 'download';

/** The last component of a name that a page gave, safe to join to a folder. */
export function plainFileName(name: string): string {
  return sanitizeDownloadName(name.split(/[\\/]/).pop() ?? '');
}

const readable = /^[a-z0-9][a-z0-9_-]{0,99}$/;
const encoded = /^[a-z0-9_-]{0,40}~[0-9a-f]{16}$/;
const deviceNames = /^(con|prn|aux|nul|com\d|lpt\d)$/;

/**
 * The name, without extension, of the file that belongs to an id. Ids of lower-case letters, digits, "-" and "_" name
 * their file as they are. Any other gets a name with a hash, so that ids that differ only in case have two files on
 * disks that ignore it. Such a name stands for itself: a listing answers it as the id.
 */
export function fileNameForId(id: string): string {
  if (typeof id !== 'string') throw new Error('Invalid id');
  if (encoded.test(id) || (readable.test(id) && !deviceNames.test(id))) return id;
  const start = id
    .toLowerCase()
    .replace(/[^a-z0-9_-]+/g, '-')
    .slice(0, 40);
  return `${start}~${createHash('sha256').update(id).digest('hex').slice(0, 16)}`;
}
