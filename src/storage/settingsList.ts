import { readJsonSetting, writeJsonSetting } from '@/common/settings';

/**
 * A list under one settings key. It is read anew before each change, so that two tabs don't write over each other.
 * What the settings store refuses is kept for the page's life.
 */
export interface SettingsList<Item> {
  read(): Item[];
  /** False when the list could not be stored. */
  write(items: Item[]): boolean;
  /** The list, if its last write was refused. */
  unstored(): Item[] | undefined;
  dropUnstored(): void;
}

export function createSettingsList<Item>(
  key: string,
  isItem: (value: unknown) => value is Item,
): SettingsList<Item> {
  let unstored: Item[] | undefined;
  return {
    read: () => unstored ?? readJsonSetting<unknown[]>(key, Array.isArray, []).filter(isItem),
    write(items) {
      const isStored = writeJsonSetting(key, items);
      unstored = isStored ? undefined : items;
      return isStored;
    },
    unstored: () => unstored,
    dropUnstored() {
      unstored = undefined;
    },
  };
}

/** The list with the item in the place of the one with its id, or at the end. */
export function withItem<Item extends { id: string }>(items: readonly Item[], item: Item): Item[] {
  const isThere = items.some(({ id }) => id === item.id);
  return isThere ? items.map(other => (other.id === item.id ? item : other)) : [...items, item];
}
