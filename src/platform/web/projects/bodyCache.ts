/*
 * Keeps JSON rows per project in the key-value store: the latest body text, a summary of the last
 * save, and the commits still without a good answer. Each returned method runs through `guarded`,
 * so a storage or parse fault is logged and comes back as null, which callers must read as
 * "nothing known". One shared list of project ids, latest first, bounds the number of bodies.
 */
import { createSerialQueue } from '@/common/async';
import { createLog } from '@/common/log';
import type { WebMediaStore } from '../media/mediaStore';
import { rowPrefixes } from '../media/rows';
import type { CloudProjectView } from './cloudAnswers';

const log = createLog('webProjects');

const listKey = 'projectBodies';
const maxBodies = 20;
const maxSentBodies = 8;
const maxCharacters = 5 * 1024 * 1024;

/** What was last saved or adopted: the revision, and the digest of its content. */
export interface SaveSummary {
  rev: number;
  hash: string;
}

/** A body that was committed, whether or not the answer came. */
interface SentBody {
  baseRev: number;
  bodyKey: string;
}

async function guarded<Result>(label: string, step: () => Promise<Result>): Promise<Result | null> {
  try {
    // The `await` is needed: a bare `return step()` would let a rejection pass this catch.
    return await step();
  } catch (error) {
    log.warn(`${label}失败`, error);
    return null;
  }
}

/** Spares transfers after a reload. Its faults never fail a save or a read. */
export function createBodyCache(store: Pick<WebMediaStore, 'kvGet' | 'kvSet' | 'kvDelete'>) {
  const inTurn = createSerialQueue();
  const read = async <Value>(key: string) => JSON.parse((await store.kvGet(key)) ?? 'null') as Value | null;
  const write = (key: string, value: unknown) => store.kvSet(key, JSON.stringify(value));

  async function keepBody(projectId: string, { rev, bodyKey }: CloudProjectView, text: string) {
    // Counts UTF-16 units, not bytes. An oversized body also removes the project's older row,
    // which would only take up room.
    if (text.length > maxCharacters) return store.kvDelete(rowPrefixes.projectBody + projectId);
    await write(rowPrefixes.projectBody + projectId, { rev, bodyKey, text });
    // The set keeps the first place of a repeated id, so this project moves to the front: keeping
    // c with [a, b, c] stored gives [c, a, b]. The 21st id and those after it lose their bodies.
    const ids = [...new Set([projectId, ...((await read<string[]>(listKey)) ?? [])])];
    for (const id of ids.slice(maxBodies)) await store.kvDelete(rowPrefixes.projectBody + id);
    await write(listKey, ids.slice(0, maxBodies));
  }

  const readSent = async (projectId: string) =>
    (await read<SentBody[]>(rowPrefixes.sentBodies + projectId)) ?? [];

  return {
    noteSent: (projectId: string, sent: SentBody) =>
      guarded('记提交', async () =>
        write(
          rowPrefixes.sentBodies + projectId,
          [...(await readSent(projectId)), sent].slice(-maxSentBodies),
        ),
      ),
    /** The keys of the bodies that were committed on this revision and got no good answer. */
    unansweredKeys: (projectId: string, rev: number) =>
      guarded('读提交', async () =>
        (await readSent(projectId)).flatMap(sent => (sent.baseRev === rev ? sent.bodyKey : [])),
      ),
    forgetSent: (projectId: string) =>
      guarded('清提交', () => store.kvDelete(rowPrefixes.sentBodies + projectId)),
    readSummary: (projectId: string) =>
      guarded('读保存摘要', () => read<SaveSummary>(rowPrefixes.projectSummary + projectId)),
    keepSummary: (projectId: string, summary: SaveSummary) =>
      guarded('记保存摘要', () => write(rowPrefixes.projectSummary + projectId, summary)),
    readBody: (projectId: string, { rev, bodyKey }: CloudProjectView) =>
      guarded('读本体缓存', async () => {
        const cached = await read<CloudProjectView & { text: string }>(rowPrefixes.projectBody + projectId);
        // Both must match, so neither an older body nor another one under the same revision number
        // is returned. A miss is null, just like a fault.
        return cached?.rev === rev && cached.bodyKey === bodyKey ? cached.text : null;
      }),
    // Queued under the list's key and not the project's: two projects that update the list at once
    // would otherwise overwrite each other's entry, and a body that is not listed would never be
    // evicted.
    keepBody: (projectId: string, view: CloudProjectView, text: string) =>
      guarded('写本体缓存', () => inTurn(listKey, () => keepBody(projectId, view, text))),
  };
}
