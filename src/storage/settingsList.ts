import { isRecord } from '@/common/isRecord';
import { readJsonSetting, rememberSetting, type SettingsKey, writeJsonSetting } from '@/common/settings';
import { toast } from '@/kit/dialogs/toast';

/**
 * A list under one settings key. It is read anew before each change, so that two tabs don't write over each other.
 * A change that the settings store refuses is kept for the page's life, and goes into what others store meanwhile.
 */
export interface SettingsList<Item> {
  read(): Item[];
  /** False when the list could not be stored. */
  write(items: Item[]): boolean;
  /** The list, if its last write was refused. */
  unstored(): Item[] | undefined;
  dropUnstored(): void;
}

interface Change<Item> {
  before: readonly Item[];
  after: readonly Item[];
}

/** The list as it is stored now, with a change that was made to an earlier state of it. */
export function changed<Item extends { id: string }>(
  stored: readonly Item[],
  { before, after }: Change<Item>,
): Item[] {
  const texts = new Map(before.map(item => [item.id, JSON.stringify(item)]));
  const known = new Set([...before, ...after].map(({ id }) => id));
  const own = after.flatMap(item => {
    if (texts.get(item.id) !== JSON.stringify(item)) return [item];
    return stored.find(({ id }) => id === item.id) ?? [];
  });
  return [...own, ...stored.filter(({ id }) => !known.has(id))];
}

export function createSettingsList<Item extends { id: string }>(
  key: SettingsKey,
  isItem = (value: unknown): value is Item => isRecord(value) && typeof value.id === 'string',
): SettingsList<Item> {
  let refused: Change<Item> | undefined;
  const stored = rememberSetting(key, () => {
    const all = readJsonSetting<unknown[]>(key, Array.isArray, []);
    // Items that this version can't read may be a newer one's: they stay in the list.
    return { items: all.filter(isItem), unread: all.filter(entry => isRecord(entry) && !isItem(entry)) };
  });
  const readStored = () => stored().items;
  const withRefused = () => refused && changed(readStored(), refused);
  return {
    read: () => withRefused() ?? [...readStored()],
    write(items) {
      const isStored = writeJsonSetting(key, [...items, ...stored().unread]);
      refused = isStored ? undefined : { before: readStored(), after: items };
      return isStored;
    },
    unstored: withRefused,
    dropUnstored() {
      refused = undefined;
    },
  };
}

/** The list with the item in the place of the one with its id, or at the end. */
export function withItem<Item extends { id: string }>(items: readonly Item[], item: Item): Item[] {
  const isThere = items.some(({ id }) => id === item.id);
  return isThere ? items.map(other => (other.id === item.id ? item : other)) : [...items, item];
}

/** Writes what the user has made. He reads it when that lasts only as long as the page; success that is told after it stays behind. */
export function writeOrTell<Item>(list: Pick<SettingsList<Item>, 'write'>, items: Item[]): void {
  if (!list.write(items)) toast.error('刚才的改动无法写入本机，仅在本次使用中有效。请清理存储空间后再改一次');
}
