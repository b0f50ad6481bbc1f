import { createListeners } from '@/common/listeners';
import { newTimedId } from '@/common/recordId';
import { onSettingChangedElsewhere, settingsKeys } from '@/common/settings';
import { type CloudSyncEngine, cloudSync } from '../cloudSync';
import { createSettingsList, withItem, writeOrTell } from '../settingsList';

/** A prompt that the user wrote, or took over from the marketplace. */
export interface PromptEntry {
  id: string;
  title: string;
  body: string;
  createdAt: number;
  updatedAt: number;
  /** The marketplace template as which it was shared. */
  sharedTemplateId?: string;
  /** The marketplace template from which it was imported. */
  sourceTemplateId?: string;
}

const isBlank = ({ title, body, sharedTemplateId, sourceTemplateId }: PromptEntry) =>
  !(title?.trim() || body?.trim() || sharedTemplateId || sourceTemplateId);

const blankEntry = (now: number): PromptEntry => ({
  id: newTimedId('prompt_', now),
  title: '',
  body: '',
  createdAt: now,
  updatedAt: now,
});

/** By then nobody is about to write into an entry that another window has made. */
const abandonedMs = 86_400_000;

export type PromptLibraryManager = ReturnType<typeof createPromptLibraryManager>;

/** The user's saved prompts, oldest first. A change starts from what is stored: another tab may have written. */
export function createPromptLibraryManager({ markDirty }: Pick<CloudSyncEngine, 'markDirty'>) {
  const stored = createSettingsList<PromptEntry>(settingsKeys.promptLibrary);
  const listeners = createListeners<[readonly PromptEntry[]]>();
  /** The entries that this page has made. */
  const made = new Set<string>();
  let known: readonly PromptEntry[] | undefined;

  function announce(entries: readonly PromptEntry[]) {
    known = entries;
    listeners.call(entries);
  }

  function commit(entries: PromptEntry[]) {
    writeOrTell(stored, entries);
    announce(entries);
  }

  const put = (entry: PromptEntry) => commit(withItem(stored.read(), entry));

  function drop(isDropped: (entry: PromptEntry) => boolean) {
    const entries = stored.read();
    if (entries.some(isDropped)) commit(entries.filter(entry => !isDropped(entry)));
  }

  function save(entry: PromptEntry): PromptEntry {
    put(entry);
    markDirty('prompts', entry.id, 'put');
    return entry;
  }

  const reload = () => announce(stored.read());
  // The sync would take an old copy for an edit.
  onSettingChangedElsewhere(settingsKeys.promptLibrary, reload);

  return {
    list(): readonly PromptEntry[] {
      known ??= stored.read();
      return known;
    },
    reload,
    unstored: stored.unstored,
    dropUnstored: stored.dropUnstored,
    subscribe: listeners.add,
    save,
    create(now: number): PromptEntry {
      const entry = blankEntry(now);
      // Other devices hear of it with its first letter.
      put(entry);
      made.add(entry.id);
      return entry;
    },

    /** Keeps what the user has written into an entry, which may be gone, or have been shared, since he began. */
    edit(id: string, texts: Partial<Pick<PromptEntry, 'title' | 'body'>>, updatedAt: number) {
      const entry = stored.read().find(other => other.id === id);
      if (!entry) return;
      const edited = { ...entry, ...texts };
      if (edited.title !== entry.title || edited.body !== entry.body) save({ ...edited, updatedAt });
    },

    markShared(id: string, sharedTemplateId: string) {
      const entry = stored.read().find(other => other.id === id);
      if (!entry) return;
      put({ ...entry, sharedTemplateId });
      if (entry.sharedTemplateId !== sharedTemplateId) markDirty('prompts', id, 'put');
    },

    importFavorite(favorite: { template_id: string; title: string; prompt: string }, now: number) {
      const { template_id: sourceTemplateId, title, prompt: body } = favorite;
      const earlier = stored.read().find(entry => entry.sourceTemplateId === sourceTemplateId);
      if (earlier) return { entry: earlier, created: false };
      return { entry: save({ ...blankEntry(now), title, body, sourceTemplateId }), created: true };
    },

    remove(id: string) {
      drop(entry => entry.id === id);
      markDirty('prompts', id, 'delete');
    },
    removeBlank: () =>
      drop(entry => isBlank(entry) && (made.has(entry.id) || entry.createdAt < Date.now() - abandonedMs)),

    /** The list is written once for all of them, and not for entries that it holds already. */
    putFromCloud(entries: readonly PromptEntry[]) {
      const before = stored.read();
      const isThere = (entry: PromptEntry) =>
        JSON.stringify(before.find(({ id }) => id === entry.id)) === JSON.stringify(entry);
      const news = entries.filter(entry => !isThere(entry));
      if (news.length > 0) commit(news.reduce(withItem, before));
    },
    dropFromCloud: (id: string) => drop(entry => entry.id === id),
  };
}

export const promptLibraryManager = createPromptLibraryManager(cloudSync);
