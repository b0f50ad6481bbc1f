import { openDB } from 'idb';
import { openDocument } from '@/canvas/model/openDocument';
import { undoRouter } from '@/canvas/model/openHistory';
import { withTimeout } from '@/common/async';
import { databases } from '@/common/databases';
import { collectPathRefs } from '@/common/pathRefs';
import { drafts } from '@/kit/drafts';
import { heldRecords } from '@/storage/collections/heldRecords';
import { countLocked, holdJobLock } from '@/storage/jobLock';

/** Stores that name every file that was ever stored, and so keep none. Any other counts, also a new one. */
const indexStores: Record<string, string | undefined> = {
  [databases.studio.name]: 'asset_metadata',
  [databases.cloudSync.name]: 'hashes',
};

const isIndexRow = (database: string, store: string, row: { state?: unknown } | undefined) =>
  database === databases.cloudSync.name && store === 'uploads' && row?.state === 'uploaded';

async function scanDatabaseRefs(name: string, found: Set<string>): Promise<void> {
  const database = await openDB(name);
  try {
    for (const store of database.objectStoreNames) {
      if (store === indexStores[name]) continue;
      for await (const { value } of database.transaction(store).store) {
        if (!isIndexRow(name, store, value)) collectPathRefs(value, found);
      }
    }
  } finally {
    database.close();
  }
}

const unstored = new Set<() => unknown>([
  () => openDocument.nodes,
  drafts.unstored,
  undoRouter.canvasVersions,
  heldRecords,
]);

/** For what the page only holds, and may still put on a canvas. */
export const joinMediaReferences = (read: () => unknown) => void unstored.add(read);

function heldHere(): Set<string> {
  const found = new Set<string>();
  for (const read of unstored) collectPathRefs(read(), found);
  return found;
}

interface News {
  question: string;
  /** Missing in the question itself. */
  answer?: string[];
}

/** Each window holds it, so that one that asks the others knows how many answers there must be. */
const presence = 'media-references';
holdJobLock(presence);
const windows = new BroadcastChannel(presence);
windows.addEventListener('message', ({ data: { question, answer } }: MessageEvent<News>) => {
  if (!answer) windows.postMessage({ question, answer: [...heldHere()] });
});

/** Media that windows hold without having stored them. */
async function collectHeld(): Promise<Set<string>> {
  const found = heldHere();
  const question = crypto.randomUUID();
  let missing = (await countLocked(presence)) - 1;
  if (missing <= 0) return found;
  let stop = () => {};
  const answered = new Promise<void>(resolve => {
    function hear({ data }: MessageEvent<News>) {
      if (data.question !== question || !data.answer) return;
      for (const reference of data.answer) found.add(reference);
      if (--missing === 0) resolve();
    }
    windows.addEventListener('message', hear);
    stop = () => windows.removeEventListener('message', hear);
    windows.postMessage({ question });
  });
  await withTimeout(answered, 10_000, 'Tavrel 的另一个窗口没有回应，本次不清理').finally(stop);
  return found;
}

/**
 * Every file that this browser names: in its settings, its databases, on the canvases of its windows and in what they
 * hold. Fails when any of them can't be read whole, which is why the forgiving readers of settings and records aren't
 * used here.
 */
export async function collectMediaReferences(): Promise<string[]> {
  const found = await collectHeld();
  for (const text of Object.values(localStorage)) collectPathRefs(text, found);
  for (const { name = '' } of await indexedDB.databases()) {
    await scanDatabaseRefs(name, found).catch(cause => {
      throw new Error(`读取 ${name} 失败，本次不清理`, { cause });
    });
  }
  return [...found];
}
