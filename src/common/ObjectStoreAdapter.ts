import { type IDBPObjectStore, openDB } from 'idb';

type Store<Mode extends IDBTransactionMode> = IDBPObjectStore<unknown, [string], string, Mode>;

export interface ObjectStoreAddress {
  dbName: string;
  storeName: string;
  version?: number;
}

/** A database with one store of records. No connection outlives its operation, so none ever blocks a deletion. */
export class ObjectStoreAdapter<Value extends object> {
  constructor(private readonly address: ObjectStoreAddress) {}

  static isSupported(): boolean {
    return typeof indexedDB !== 'undefined';
  }

  async get(key: string): Promise<Value | null> {
    return (await this.run('readonly', store => store.get(key))) ?? null;
  }

  /** An id of the value's own holds over the key. */
  async set({ key, value }: { key: string; value: Value }): Promise<void> {
    await this.run('readwrite', store => store.put({ id: key, ...value }));
  }

  remove(key: string): Promise<void> {
    return this.run('readwrite', store => store.delete(key));
  }

  async list(): Promise<string[]> {
    return (await this.run('readonly', store => store.getAllKeys())).map(String);
  }

  getAll(): Promise<Value[]> {
    return this.run('readonly', store => store.getAll());
  }

  clear(): Promise<void> {
    return this.run('readwrite', store => store.clear());
  }

  private async run<Mode extends 'readonly' | 'readwrite', Result>(
    mode: Mode,
    request: (store: Store<Mode>) => Promise<Result>,
  ): Promise<Result> {
    const { dbName, storeName, version = 1 } = this.address;
    const database = await openDB(dbName, version, {
      upgrade(created) {
        if (!created.objectStoreNames.contains(storeName))
          created.createObjectStore(storeName, { keyPath: 'id' });
      },
    });
    try {
      const { store, done } = database.transaction(storeName, mode);
      // A full disk lets the request succeed and fails the commit.
      const [result] = await Promise.all([request(store), done]);
      return result;
    } finally {
      database.close();
    }
  }
}
