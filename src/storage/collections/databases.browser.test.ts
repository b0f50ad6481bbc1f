import { deleteDB, openDB } from 'idb';
import { expect, test } from 'vitest';
import { databases } from '@/common/databases';
import { getAvatarDB } from './databases';

test.each([1, 2])(
  'digital humans of an earlier version %i are there, and get the stores that are new',
  async version => {
    const { name } = databases.avatars;
    const earlier = await openDB(name, version, {
      upgrade: database => void database.createObjectStore('avatars', { keyPath: 'id' }),
    });
    await earlier.put('avatars', { id: 'a' });
    earlier.close();
    const database = await getAvatarDB();
    expect(await database.getAll('avatars')).toEqual([{ id: 'a' }]);
    expect([...database.objectStoreNames]).toContain('studio_images');
    await deleteDB(name);
  },
);
