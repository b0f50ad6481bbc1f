import { createSerialQueue } from '@/common/async';
import { EDITOR_DB_NAMES, EDITOR_STORE_NAMES } from '@/common/editorStores';
import { ObjectStoreAdapter } from '@/common/ObjectStoreAdapter';
import { editorLog } from '../log';
import type { CustomSticker, CustomStickersRecord, SavedSound, SavedSoundsRecord } from './records';

type ListRecord<Field extends string, Item> = Record<Field, Item[]> & { lastModified: string };

const now = () => new Date().toISOString();

/** A list that all projects share, stored as one record. */
function storedList<Field extends string, Item extends { id: unknown }>(
  database: 'savedSounds' | 'customStickers',
  key: string,
  field: Field,
) {
  const records = new ObjectStoreAdapter<ListRecord<Field, Item>>({
    dbName: EDITOR_DB_NAMES[database],
    storeName: EDITOR_STORE_NAMES[database],
  });
  const inTurn = createSerialQueue();
  const recordOf = (items: Item[]) => ({ [field]: items, lastModified: now() }) as ListRecord<Field, Item>;
  const read = async () => (await records.get(key)) ?? recordOf([]);

  /** Fails when the list can't be read: a change on top of an empty one would wipe it. */
  const change = (update: (items: Item[]) => Item[]) =>
    inTurn(key, async () => {
      const items = (await read())[field];
      const next = update(items);
      if (next !== items) await records.set({ key, value: recordOf(next) });
    });

  return {
    load: (failureLine: string) =>
      inTurn(key, read).catch(error => {
        editorLog.error(failureLine, error);
        return recordOf([]);
      }),
    add: (item: Item) => change(items => (items.some(({ id }) => id === item.id) ? items : [...items, item])),
    remove: (id: Item['id']) => change(items => items.filter(item => item.id !== id)),
    clear: () => inTurn(key, () => records.remove(key)),
  };
}

const logAndFail = (line: string) => (error: unknown) => {
  editorLog.error(line, error);
  throw error;
};

export function createSavedSoundsStore() {
  const list = storedList<'sounds', SavedSound>('savedSounds', 'user-sounds', 'sounds');
  return {
    loadSavedSounds: (): Promise<SavedSoundsRecord> => list.load('Failed to load saved sounds:'),

    saveSoundEffect({ soundEffect }: { soundEffect: Omit<SavedSound, 'savedAt'> }): Promise<void> {
      const { id, name, username, previewUrl, downloadUrl, duration, tags, license } = soundEffect;
      return list
        .add({ id, name, username, previewUrl, downloadUrl, duration, tags, license, savedAt: now() })
        .catch(logAndFail('Failed to save sound effect:'));
    },

    removeSavedSound: ({ soundId }: { soundId: SavedSound['id'] }): Promise<void> =>
      list.remove(soundId).catch(logAndFail('Failed to remove saved sound:')),

    async isSoundSaved({ soundId }: { soundId: SavedSound['id'] }): Promise<boolean> {
      const { sounds } = await list.load('Failed to check if sound is saved:');
      return sounds.some(({ id }) => id === soundId);
    },

    clearSavedSounds: (): Promise<void> => list.clear().catch(logAndFail('Failed to clear saved sounds:')),
  };
}

export function createCustomStickersStore() {
  const list = storedList<'stickers', CustomSticker>('customStickers', 'user-stickers', 'stickers');
  return {
    loadCustomStickers: (): Promise<CustomStickersRecord> => list.load('Failed to load custom stickers:'),
    addCustomSticker: ({ sticker }: { sticker: CustomSticker }): Promise<void> => list.add(sticker),
    removeCustomSticker: ({ stickerId }: { stickerId: string }): Promise<void> => list.remove(stickerId),
  };
}
