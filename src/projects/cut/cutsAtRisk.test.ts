/*
 * Checks which projects are reported as losing their cut, with everything around the listing
 * mocked: one has its cut stored, one can't be read and one has none stored.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { mediaDirectoryName } from '@/common/editorStores';
import { listCutsAtRisk } from './cutsAtRisk';

const names = { stored: '存好的', unreadable: '读不到的', unstored: '没存的' };

// If the databases could be read, the answer would be empty before any project is asked.
vi.mock('../forceReset', () => ({ canReadDatabases: async () => false }));
vi.mock('../lists/projectLists', () => ({
  readProjectsList: () => Object.entries(names).map(([id, name]) => ({ id, name })),
}));
vi.mock('./editorCuts', () => ({ cutFilesOf: () => ({ list: async () => ['film'] }) }));
vi.mock('../bodies/storedBody', () => ({ readStoredBody: (body: unknown) => body }));
vi.mock('../services', () => ({
  projectMirror: {
    // The rejection must be taken as "no cut stored" and must not end the loop.
    async readProjectMirror(id: string) {
      if (id === 'unreadable') throw new Error('offline');
      return id === 'stored' ? { cut: {} } : {};
    },
  },
}));
afterEach(() => vi.unstubAllGlobals());

test('a project that can not be asked for its cut counts, and hides no other', async () => {
  // A Map will do as the directory, since only its keys are iterated.
  const directory = new Map(Object.keys(names).map(id => [mediaDirectoryName(id), {}]));
  vi.stubGlobal('navigator', { storage: { getDirectory: async () => directory } });
  expect(await listCutsAtRisk()).toEqual([names.unreadable, names.unstored]);
});
