/*
 * Makes sure that a record which could not be written still counts for the clean-up: two kinds of
 * store get a persistence whose put rejects, and the files that their records name must turn up
 * among the collected references.
 */
import { expect, test, vi } from 'vitest';
import { createPatientStore } from '@/storage/collections/patientStore';
import { createPersistentCollection } from '@/storage/collections/persistentCollection';
import { collectMediaReferences } from './mediaReferences';

test('cleaning up spares the files of records for which the databases have no room', async () => {
  // No lock is reported as held, so there is no other window to wait for.
  vi.stubGlobal('navigator', { locks: { request: async () => {}, query: async () => ({}) } });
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
  // The rejection itself doesn't matter here, only that the record stays in memory afterwards.
  await songs.put(song).catch(() => {});
  const film = { id: 'film', outcome: { video: 'asset:///D:/film.mp4' } };
  await createPatientStore<typeof film>({ persistence, onFailure() {}, retryMs: 60_000 }).put(film);
  const names = (await collectMediaReferences()).join();
  expect(names).toContain('song.mp3');
  expect(names).toContain('film.mp4');
});
