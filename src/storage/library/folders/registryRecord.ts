import { onSettingChangedElsewhere, readJsonSetting, writeJsonSetting } from '@/common/settings';
import { withItem } from '../../settingsList';
import type { LibraryFolderRegistryRecord } from './records';

const isObject = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

/** Definitions, and the items that are assigned to them, under one settings key. */
export function createRegistryRecord<Def extends { id: string }>(key: string, complete = (def: Def) => def) {
  type Stored = LibraryFolderRegistryRecord<Def>;
  let known: Stored | undefined;
  /** The settings store refused the last write: what is known holds for the page's life. */
  let isUnstored = false;

  function read(): Stored {
    if (known) return known;
    const { defs, assignment } = readJsonSetting(key, isObject, {});
    known = {
      defs: (Array.isArray(defs) ? defs : []).filter(def => typeof def?.id === 'string').map(complete),
      assignment: isObject(assignment) ? (assignment as Stored['assignment']) : {},
    };
    return known;
  }

  function write(changes: Partial<Stored>) {
    known = { ...read(), ...changes };
    isUnstored = !writeJsonSetting(key, known);
  }

  /** Before a change, so that it doesn't write over another tab's. */
  function refresh() {
    if (!isUnstored) known = undefined;
  }

  // An item's place travels with each edit of the item: an old copy would undo what the other tab has filed.
  onSettingChangedElsewhere(key, refresh);

  return {
    read,
    forget() {
      known = undefined;
      isUnstored = false;
    },
    refresh,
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

    /** Answers the items that were somewhere else. Without any, nothing is written. */
    assign(itemIds: readonly string[], defId: string | null): string[] {
      const assignment = { ...read().assignment };
      const moved = itemIds.filter(id => (assignment[id] ?? null) !== defId);
      for (const id of moved) {
        if (defId === null) delete assignment[id];
        else assignment[id] = defId;
      }
      if (moved.length > 0) write({ assignment });
      return moved;
    },
  };
}
