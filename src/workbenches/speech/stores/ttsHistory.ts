import { useSyncExternalStore } from 'react';
import { sendWindowEvent } from '@/common/windowEvents';
import { readAccountId } from '@/platform/identity';
import { getSpeechDB, storePersistence } from '@/storage/collections/databases';
import { createPersistentCollection } from '@/storage/collections/persistentCollection';
import type { TtsHistoryEntry } from '../records';
import '../events';

const persistence = storePersistence<TtsHistoryEntry>(getSpeechDB, 'history');

const entries = createPersistentCollection<TtsHistoryEntry>({
  tag: 'ttsHistory',
  persistence,
  shared: { channel: 'tavrel-speeches', persistence },
  failureMessage: '配音记录保存失败',
});

async function announced<Result>(write: Promise<Result>): Promise<Result> {
  // The list shows the change already; readers of the event must find it stored.
  const result = await write;
  sendWindowEvent('tts-history-changed');
  return result;
}

let shown: { all: readonly TtsHistoryEntry[]; account: string; own: readonly TtsHistoryEntry[] } | undefined;

/** The account's own speeches, of all that were made on this device. The same list until something changes. */
function list(): readonly TtsHistoryEntry[] {
  const all = entries.list();
  const account = readAccountId();
  if (shown?.all !== all || shown.account !== account) {
    const own = all.filter(({ accountId = account }) => accountId === account);
    shown = { all, account, own };
  }
  return shown.own;
}

/** The account's speeches. */
export const ttsHistoryStore = {
  /** Answers when the entry is stored; the list has it at once. The sound needs a file: `data:` and `blob:` fail. */
  async add(
    entry: Omit<TtsHistoryEntry, 'id' | 'createdAt'> & Partial<TtsHistoryEntry>,
    createdAt = Date.now(),
  ): Promise<TtsHistoryEntry> {
    if (/^(data|blob):/i.test(entry.audioUrl)) throw new Error('配音还没有保存为文件，无法记入历史');
    const added = { id: crypto.randomUUID(), createdAt, accountId: readAccountId() || undefined, ...entry };
    await announced(entries.put(added));
    return added;
  },
  /** The newest first. */
  list,
  get: entries.get,
  /** False when the last load has failed: then an empty list says nothing. */
  get available() {
    return entries.available;
  },
  findByAudio: (audioUrl: string) => list().find(entry => entry.audioUrl === audioUrl),
  patch: (id: string, changes: Partial<TtsHistoryEntry>) => announced(entries.patch(id, changes)),
  remove: (id: string) => announced(entries.remove(id)),
  /** Reads what is stored. Never fails. */
  hydrate: entries.hydrate,
  subscribe: entries.subscribe,
};

function subscribe(listener: () => void): () => void {
  void entries.hydrate();
  return entries.subscribe(listener);
}

export const useTtsHistory = (): readonly TtsHistoryEntry[] => useSyncExternalStore(subscribe, list);
