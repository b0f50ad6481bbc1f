import { z } from 'zod';
import { assetHashOf, isAssetReference } from '@/common/assetUrl';
import { errorMessage, failedAt } from '@/common/errors';
import { isRecordId, newRecordId } from '@/common/recordId';
import { platformHost } from '@/platform/platformHost';
import { persistLibraryMedia } from '../assets/persistMedia';
import type { CloudSync } from '../cloudSync';
import { platformMedia } from '../media/platformMedia';
import type { LibraryFolderRegistry } from './folders/folderRegistry';
import type { CloudPlace } from './folders/records';
import type { LibraryItem } from './records';

export interface ImportReport {
  success: number;
  /** Items that are in the library stay as they are. */
  kept?: number;
  failed: number;
  /** A line for each item that failed. */
  errors: string[];
  /** How many items have come without their media, which aren't in a backup. */
  missing?: number;
}

const text = z.string().catch('');
const optionalText = z.string().optional().catch(undefined);

const importedItem = z.object({
  id: z.union([z.string().min(1), z.number()]),
  type: z.enum(['image', 'video', 'audio', 'text']),
  category: z.string().min(1),
  url: text,
  name: text,
  pinyinPrefix: text,
  prompt: text,
  timestamp: z.number().catch(() => Date.now()),
  folderId: optionalText,
  customCategoryId: optionalText,
});

const definition = { name: z.string(), createdAt: z.number() };

/** Earlier versions read a backup as a list of items, so its first item carries the folders and categories. */
const firstItem = z.object({
  definitions: z.array(
    z.object({
      id: z.string(),
      body: z.discriminatedUnion('kind', [
        z.object({ kind: z.literal('category'), ...definition }),
        z.object({
          kind: z.literal('folder'),
          ...definition,
          categoryId: optionalText,
          parentId: optionalText,
          coverAssetId: optionalText,
        }),
      ]),
    }),
  ),
});

type Folders = Pick<LibraryFolderRegistry, 'listDefRecords' | 'applyDefFromCloud' | 'applyPlacesFromCloud'>;

interface Library {
  read(id: string): Promise<LibraryItem | null>;
  write(item: LibraryItem): Promise<void>;
  folders: Folders;
  markDirty: CloudSync['markDirty'];
}

/** Brings folders back. Those that the user has renamed or moved since the backup stay as they are. */
function restoreFolders([first]: readonly unknown[], { folders, markDirty }: Library) {
  const known = new Set(folders.listDefRecords().map(({ id }) => id));
  for (const { id, body } of firstItem.safeParse(first).data?.definitions ?? []) {
    if (known.has(id)) continue;
    folders.applyDefFromCloud(id, body);
    markDirty('libraryFolders', id, 'put');
  }
}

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

/** False when the file behind an item isn't on this device. */
async function hasMedium({ type, url }: Pick<LibraryItem, 'type' | 'url'>): Promise<boolean> {
  if (type === 'text' || !url) return type === 'text';
  // What is named by its hash may still be in the cloud.
  if (!isAssetReference(url) || assetHashOf(url)) return true;
  return (await platformMedia().checkFileExists?.(url)) !== false;
}

/**
 * Reads an exported library and writes its items, one after the other. One that fails stops no other. A backup adds what
 * is missing: names, texts and folders that were changed since stay.
 */
export async function importLibrary(json: string, library: Library): Promise<ImportReport> {
  const report: ImportReport = { success: 0, failed: 0, errors: [] };
  const files: string[] = [];
  const places: CloudPlace[] = [];
  let kept = 0;
  const elements = parseElements(json);
  restoreFolders(elements, library);
  for (const element of elements) {
    const refusal = await importElement(element, async ({ folderId, customCategoryId, ...item }) => {
      const own = await library.read(item.id);
      if (own && !own.mediaState && (await hasMedium(own))) return void kept++;
      const url = item.type === 'text' ? '' : await persistLibraryMedia(item.url, item.type);
      // The cloud may still have the medium under its present address.
      if (own && !(await hasMedium({ ...item, url }))) return void kept++;
      await library.write({ ...item, ...own, mediaState: undefined, url });
      if (isAssetReference(url)) files.push(url);
      if (!own && (folderId || customCategoryId))
        places.push({ id: item.id, folderId: folderId ?? null, categoryId: customCategoryId ?? null });
      report.success += 1;
    });
    if (refusal) report.errors.push(refusal);
  }
  library.folders.applyPlacesFromCloud(places);
  for (const { id } of places) library.markDirty('library', id, 'put');
  report.failed = report.errors.length;
  if (kept > 0) report.kept = kept;
  // In the browser edition media come from the cloud.
  const isOnDisk = platformHost.capabilities.localFiles && files.length > 0;
  const found = isOnDisk ? await platformMedia().checkAssetFiles?.(files) : [];
  const missing = found?.filter(isThere => !isThere).length;
  return missing ? { ...report, missing } : report;
}

async function importElement(
  element: unknown,
  write: (item: z.infer<typeof importedItem> & LibraryItem) => Promise<void>,
) {
  const name = nameOf(element);
  const { success, data: item } = importedItem.safeParse(element);
  if (!success) return `"${name}": Missing required fields`;
  if (item.type !== 'text' && !item.url) return `跳过 "${name}": 缺少媒体文件`;
  try {
    await write({ ...item, id: isRecordId(item.id) ? item.id : newRecordId() });
    return undefined;
  } catch (error) {
    return `"${name}": ${errorMessage(error)}`;
  }
}
