import { createLog } from '@/common/log';
import { getAvatarDB, type SharedPersistence, storePersistence } from '@/storage/collections/databases';

const log = createLog('avatarLibrary');

const store = 'avatars';

export interface StoredRecord {
  id: string;
}

/** Digital humans and those in the making lie in one store: whoever reads takes what is theirs, and nobody clears it. */
export interface AvatarPersistence extends SharedPersistence<StoredRecord> {
  /** All or none. */
  putAll(records: readonly StoredRecord[]): Promise<void>;
}

/** Null in a page without databases. */
export function avatarPersistence(): AvatarPersistence | null {
  const records = storePersistence<StoredRecord>(getAvatarDB, store);
  return (
    records && {
      ...records,
      async putAll(all) {
        if (all.length === 0) return;
        const transaction = (await getAvatarDB()).transaction(store, 'readwrite');
        await Promise.all([...all.map(record => transaction.store.put(record)), transaction.done]);
      },
    }
  );
}

/** Whether a change was stored. One that wasn't is taken back by its collection. */
export const isWritten = (write: Promise<unknown>, failure: string): Promise<boolean> =>
  write.then(
    () => true,
    error => {
      log.error(failure, error);
      return false;
    },
  );

/** Reads valid records only: those of another version or a damaged disk must not break the screen. */
export const onlyValid = <Item extends StoredRecord>(
  persistence: SharedPersistence<StoredRecord>,
  isValid: (value: unknown) => value is Item,
) =>
  ({
    ...persistence,
    loadAll: async () => (await persistence.loadAll()).filter(isValid),
    async load(id) {
      const found = await persistence.load(id);
      return isValid(found) ? found : undefined;
    },
  }) as SharedPersistence<Item>;
