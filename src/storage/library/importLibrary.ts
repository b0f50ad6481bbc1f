import { z } from 'zod';
import { isAssetReference } from '@/common/assetUrl';
import { errorMessage, failedAt } from '@/common/errors';
import { isRecordId, newRecordId } from '@/common/recordId';
import { persistLibraryMedia } from '../assets/persistMedia';
import { platformMedia } from '../media/platformMedia';
import type { LibraryItem } from './records';

export interface ImportReport {
  success: number;
  failed: number;
  /** One line for each item that failed. */
  errors: string[];
  /** How many items have come without their media, which aren't in a backup. */
  missing?: number;
}

const text = z.string().catch('');

const importedItem = z.object({
  id: z.union([z.string().min(1), z.number()]),
  type: z.enum(['image', 'video', 'audio', 'text']),
  category: z.string().min(1),
  url: text,
  name: text,
  pinyinPrefix: text,
  prompt: text,
  timestamp: z.number().catch(() => Date.now()),
});

function parseElements(json: string): unknown[] {
  try {
    const elements: unknown = JSON.parse(json);
    if (Array.isArray(elements)) return elements;
  } catch (error) {
    throw failedAt('导入失败', error);
  }
  throw new Error('导入失败: Invalid format: expected array');
}

function nameOf(element: unknown): string {
  const { name } = (element ?? {}) as { name?: unknown };
  return typeof name === 'string' && name ? name : '未知';
}

/** Reads an exported library and hands its items to `write`, one after the other. One that fails stops no other. */
export async function importLibrary(
  json: string,
  write: (item: LibraryItem) => Promise<void>,
): Promise<ImportReport> {
  const report: ImportReport = { success: 0, failed: 0, errors: [] };
  const files: string[] = [];
  const writeAndNote = async (item: LibraryItem) => {
    await write(item);
    if (isAssetReference(item.url)) files.push(item.url);
  };
  for (const element of parseElements(json)) {
    const refusal = await importElement(element, writeAndNote);
    if (refusal) report.errors.push(refusal);
    else report.success += 1;
  }
  report.failed = report.errors.length;
  const found = files.length > 0 ? await platformMedia().checkAssetFiles?.(files) : [];
  const missing = found?.filter(isThere => isThere === false).length;
  return missing ? { ...report, missing } : report;
}

async function importElement(element: unknown, write: (item: LibraryItem) => Promise<void>) {
  const name = nameOf(element);
  const { success, data: item } = importedItem.safeParse(element);
  if (!success) return `"${name}": Missing required fields`;
  if (item.type !== 'text' && !item.url) return `跳过 "${name}": 缺少媒体文件`;
  try {
    const id = isRecordId(item.id) ? item.id : newRecordId();
    const url = item.type === 'text' ? '' : await persistLibraryMedia(item.url, item.type);
    await write({ ...item, id, url });
    return undefined;
  } catch (error) {
    return `"${name}": ${errorMessage(error)}`;
  }
}
