import { getAvatarDB, type Persistence, storePersistence } from '@/storage/collections/databases';

const store = 'avatars';

export interface StoredRecord {
  id: string;
}

/** Digital humans and those in the making lie in one store: whoever reads takes what is theirs, and nobody clears it. */
export interface AvatarPersistence extends Persistence<StoredRecord> {
  get(id: string): Promise<StoredRecord | undefined>;
  /** All or none. */
  putAll(records: readonly StoredRecord[]): Promise<void>;
}

/** Null in a page without databases. */
export function avatarPersistence(): AvatarPersistence | null {
  const records = storePersistence<StoredRecord>(getAvatarDB, store);
  return (
    records && {
      ...records,
      get: async id => (await getAvatarDB()).get(store, id),
      async putAll(all) {
        if (all.length === 0) return;
        const transaction = (await getAvatarDB()).transaction(store, 'readwrite');
        await Promise.all([...all.map(record => transaction.store.put(record)), transaction.done]);
      },
    }
  );
}
