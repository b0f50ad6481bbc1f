import { openDB } from 'idb';
import { openDocument } from '@/canvas/model/openDocument';
import { undoRouter } from '@/canvas/model/openHistory';
import { databases } from '@/common/databases';
import { collectPathRefs } from '@/common/pathRefs';
import { drafts } from '@/kit/drafts';
import { heldRecords } from '@/storage/collections/heldRecords';

/** Rows that name every file that was ever stored, and so keep none. Any other row counts, also one of a new store. */
function isIndexRow(database: string, store: string, row: { state?: unknown } | undefined): boolean {
  if (database === databases.studio.name) return store === 'asset_metadata';
  return (
    database === databases.cloudSync.name &&
    (store === 'hashes' || (store === 'uploads' && row?.state === 'uploaded'))
  );
}

async function scanDatabaseRefs(name: string, found: Set<string>): Promise<void> {
  const database = await openDB(name);
  try {
    for (const store of database.objectStoreNames) {
      for await (const { value } of database.transaction(store).store) {
        if (!isIndexRow(name, store, value)) collectPathRefs(value, found);
      }
    }
  } finally {
    database.close();
  }
}

const unstored = new Set<() => unknown>([drafts.unstored, undoRouter.canvasVersions, heldRecords]);

/** For what the page only holds, and may still put on a canvas. */
export const joinMediaReferences = (read: () => unknown) => void unstored.add(read);

/**
 * Every file that this page names: in its settings, its databases, on its canvas and in what it holds. Fails
 * when any of them can't be read whole, which is why the forgiving readers of settings and records aren't
 * used here.
 */
export async function collectMediaReferences(): Promise<string[]> {
  const found = collectPathRefs(openDocument.nodes);
  for (const read of unstored) collectPathRefs(read(), found);
  for (const text of Object.values(localStorage)) collectPathRefs(text, found);
  for (const { name = '' } of await indexedDB.databases()) {
    await scanDatabaseRefs(name, found).catch(cause => {
      throw new Error(`读取 ${name} 失败，本次不清理`, { cause });
    });
  }
  return [...found];
}
