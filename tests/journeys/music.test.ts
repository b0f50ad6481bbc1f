import { expect, test } from 'vitest';
import type { MusicWork } from '@/workbenches/music/model/musicWork';
import { logIn, newProject, openProject, patience, sandboxTasks } from './steps';
import { openStudio } from './studio';

const studio = await openStudio();

/** The library's records, as the disk holds them. */
const library = (changed?: MusicWork): Promise<MusicWork[]> =>
  studio.page.evaluate(
    record =>
      new Promise((resolve, reject) => {
        const opening = indexedDB.open('OrvexaMusicDB', 1);
        opening.onupgradeneeded = () => opening.result.createObjectStore('songs', { keyPath: 'id' });
        opening.onerror = () => reject(opening.error);
        opening.onsuccess = () => {
          const database = opening.result;
          const songs = database.transaction('songs', 'readwrite').objectStore('songs');
          if (record) songs.put(record);
          const reading = songs.getAll();
          reading.onsuccess = () => {
            database.close();
            resolve(reading.result);
          };
        };
      }),
    changed,
  );

const song: MusicWork = {
  id: 'song_1766816262000_1a2b3c4d',
  status: 'generating',
  createdAt: 1_766_816_262_000,
  cover: { palette: 0, motif: 'vinyl', seed: 1 },
  job: {
    steps: [{ name: 'name-title' }, { name: 'generate' }],
    current: 0,
    startedAt: 1_766_816_262_000,
    textModelId: null,
  },
  kind: 'create',
  title: '',
  instrumental: false,
  engine: 'minimax-2.6',
  prompt: '雨后的江南，97 BPM',
  style: '国风',
  lyrics: '[主歌]\n青石板路湿了又干',
};

test('a song outlives the studio’s end, at its title and while it is made, and is paid once', async () => {
  await logIn(studio);
  await library(song);
  await newProject(studio, '歌');
  await expect.poll(async () => (await library())[0]?.job?.steps[1]?.taskId, patience).toBeTruthy();
  // The page goes with its window.
  await studio.page.goto('about:blank');
  await studio.restart('SIGKILL');
  await openProject(studio, '歌');
  await expect.poll(async () => (await library())[0]?.status, patience).toBe('done');
  expect(await sandboxTasks(studio)).toHaveLength(1);
  const [finished] = await library();
  expect(finished).toMatchObject({ title: '雨后的江南，97 BPM', bpm: 97 });
  expect(finished?.audio?.assetUrl).toMatch(/^asset:/);
});
