import { isRecord } from '@/common/isRecord';
import {
  onSettingChangedElsewhere,
  readJsonSetting,
  rememberSetting,
  type SettingsKey,
  writeJsonSetting,
} from '@/common/settings';
import { changed, withItem } from '../../settingsList';
import type { Assignment, LibraryFolderRegistryRecord } from './records';

const placesOf = (assignment: Assignment) => Object.entries(assignment).map(([id, defId]) => ({ id, defId }));

/** Definitions, and the items that are assigned to them, under one settings key. */
export function createRegistryRecord<Def extends { id: string }>(
  key: SettingsKey,
  complete = (def: Def) => def,
) {
  type Stored = LibraryFolderRegistryRecord<Def>;
  let known: Stored | undefined;
  /** A change that the settings store refused is kept for the page's life, beside what others store meanwhile. */
  let refused: Record<'before' | 'after', Stored> | undefined;

  const readStored = rememberSetting(key, (): Stored => {
    const { defs, assignment } = readJsonSetting(key, isRecord, {});
    return {
      defs: (Array.isArray(defs) ? defs : []).filter(def => typeof def?.id === 'string').map(complete),
      assignment: isRecord(assignment) ? (assignment as Assignment) : {},
    };
  });

  function withRefused(stored: Stored): Stored {
    if (!refused) return stored;
    const { before, after } = refused;
    const places = changed(placesOf(stored.assignment), {
      before: placesOf(before.assignment),
      after: placesOf(after.assignment),
    });
    return {
      defs: changed(stored.defs, { before: before.defs, after: after.defs }),
      assignment: Object.fromEntries(places.map(({ id, defId }) => [id, defId])),
    };
  }

  function read(): Stored {
    known ??= withRefused(readStored());
    return known;
  }

  function write(changes: Partial<Stored>) {
    const after = { ...read(), ...changes };
    refused = writeJsonSetting(key, after) ? undefined : { before: readStored(), after };
    known = after;
  }

  /** Answers the items that were somewhere else. Without any, nothing is written. */
  function place(places: readonly (readonly [itemId: string, defId: string | null])[]): string[] {
    const before = read().assignment;
    const moved = places.filter(([id, defId]) => (before[id] ?? null) !== defId);
    if (moved.length === 0) return [];
    const assignment = { ...before };
    for (const [id, defId] of moved) {
      if (defId === null) delete assignment[id];
      else assignment[id] = defId;
    }
    write({ assignment });
    return moved.map(([id]) => id);
  }

  /** Before a change, so that it doesn't write over another tab's. */
  function refresh() {
    known = undefined;
  }

  // An item's place travels with each edit of the item: an old copy would undo what the other tab has filed.
  onSettingChangedElsewhere(key, refresh);

  return {
    read,
    refresh,
    dropUnstored() {
      refused = undefined;
      refresh();
    },
    has: (id: string) => read().defs.some(def => def.id === id),
    find: (id: string) => read().defs.find(def => def.id === id),
    put: (...defs: Def[]) => write({ defs: defs.reduce<readonly Def[]>(withItem, read().defs) }),

    /** Answers the items that lost their place. */
    remove(ids: ReadonlySet<string>): string[] {
      const entries = Object.entries(read().assignment);
      write({
        defs: read().defs.filter(({ id }) => !ids.has(id)),
        assignment: Object.fromEntries(entries.filter(([, id]) => !ids.has(id))),
      });
      return entries.filter(([, id]) => ids.has(id)).map(([itemId]) => itemId);
    },

    place,
    /** Answers the items that were somewhere else. */
    assign: (itemIds: readonly string[], defId: string | null) => place(itemIds.map(id => [id, defId])),
  };
}
