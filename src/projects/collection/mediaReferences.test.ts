import { expect, onTestFinished, test, vi } from 'vitest';
import { createPatientStore } from '@/storage/collections/patientStore';
import { createPersistentCollection } from '@/storage/collections/persistentCollection';
import { collectMediaReferences } from './mediaReferences';

test('cleaning up spares the files of records for which the databases have no room', async () => {
  vi.stubGlobal('localStorage', {});
  vi.stubGlobal('indexedDB', { databases: async () => [] });
  const full = () => Promise.reject(new Error('QuotaExceededError'));
  const persistence = { loadAll: async () => [], put: full, remove: async () => {} };
  const song = { id: 'song', createdAt: 1, audio: 'asset:///D:/song.mp3' };
  const songs = createPersistentCollection<typeof song>({
    tag: 'musicSongs',
    persistence,
    failureMessage: '',
  });
  await songs.put(song).catch(() => {});
  const film = { id: 'film', outcome: { video: 'asset:///D:/film.mp4' } };
  await createPatientStore<typeof film>({ persistence, onFailure() {}, retryMs: 60_000 }).put(film);
  const names = (await collectMediaReferences()).join();
  expect(names).toContain('song.mp3');
  expect(names).toContain('film.mp4');
});

/** Each has its own memory; databases and settings are empty. */
async function openWindow(held: string) {
  vi.resetModules();
  const page = await import('./mediaReferences');
  page.joinMediaReferences(() => held);
  return page;
}

test('a clean-up knows what every window holds, and is called off when one is silent', async () => {
  const held: { name: string }[] = [];
  const request = async (name: string) => void held.push({ name });
  vi.stubGlobal('navigator', { locks: { request, query: async () => ({ held }) } });
  vi.stubGlobal('localStorage', {});
  vi.stubGlobal('indexedDB', { databases: async () => [] });
  onTestFinished(() => {
    vi.unstubAllGlobals();
    vi.useRealTimers();
  });

  await openWindow('asset:///undone.png');
  await openWindow('asset:///copied.png');
  const { collectMediaReferences } = await openWindow('asset:///own.png');
  const all = ['asset:///copied.png', 'asset:///own.png', 'asset:///undone.png'];
  expect((await collectMediaReferences()).sort()).toEqual(all);

  held.push({ name: held[0]?.name ?? '' });
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  const refused = expect(collectMediaReferences()).rejects.toThrow('没有回应');
  await vi.advanceTimersByTimeAsync(10_000);
  await refused;
});
