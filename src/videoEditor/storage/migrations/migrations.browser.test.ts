/*
 * Puts projects in old layouts straight into the object stores, runs the migrations on them and
 * reads the outcome through the editor's storage. One test starts from the very first layout and
 * makes a step fail at its write; the other starts at version 2 and makes every step fail for one
 * of two projects. Both then compare the final values, worked out by hand from the old ones.
 */
import { seconds, spans } from '@tests/builders/cut';
import { beforeEach, expect, test } from 'vitest';
import { EDITOR_DB_NAMES } from '@/common/editorStores';
import { ObjectStoreAdapter } from '@/common/ObjectStoreAdapter';
import { createEditorStorage } from '../editorStorage';
import { projectMigrations } from './projectMigrations';
import type { Plain } from './records';
import { runProjectMigrations } from './runProjectMigrations';

const store = (dbName: string, storeName: string) => new ObjectStoreAdapter<Plain>({ dbName, storeName });
const projects = store(EDITOR_DB_NAMES.projects, 'projects');
const timeline = store('video-editor-timelines-old', 'timeline');
/**
 * Each load makes a new storage. The first test counts on this to finish a migration that had
 * stopped halfway.
 */
const load = async (id: string) => (await createEditorStorage().loadProject({ id }))?.project;
beforeEach(() => projects.clear());

test('the first layout opens with its timeline, which is kept until the result is stored', async () => {
  const clip = (id: string, startTime: number) => ({
    type: 'media',
    id,
    name: id,
    mediaId: id,
    startTime,
    duration: 2,
  });
  const tracks = [
    {
      type: 'text',
      id: 't',
      elements: [{ type: 'text', content: '你好', x: 7, textAlign: 'justify', duration: 1 }],
    },
    { type: 'media', id: 'm', elements: [clip('film', 0), clip('picture', 2)] },
    { type: 'audio', id: 's', elements: [{ ...clip('sound', 1), type: 'audio' }] },
  ];
  // The database's name ends in the project's id alone, so the timeline falls to the main scene
  // that the first step adds.
  await timeline.set({ key: 'timeline', value: { tracks } });
  // Only the picture gets a record, so the film, of unknown type, has to come out as a video.
  await store('video-editor-media-old', 'media-metadata').set({ key: 'picture', value: { type: 'image' } });
  await projects.set({
    key: 'old',
    value: { name: '旧片', fps: 29.97, backgroundType: 'blur', bookmarks: [1.5] },
  });

  // Both steps do their real work, but the second one's result gets a function, which an object
  // store can't clone, so the write fails.
  const unstorable = projectMigrations.slice(0, 2).map(step => ({
    ...step,
    async run(input: { projectId: string; project: Plain }) {
      const result = await step.run(input);
      return step.to === 2 ? { ...result, project: { ...result.project, broken: () => {} } } : result;
    },
  }));
  // The first step's result was stored before the second failed, hence 1. The old timeline must
  // still be there for the load that follows.
  expect(await runProjectMigrations({ migrations: unstorable })).toEqual({ migratedCount: 1 });

  const project = await load('old');
  // The picture starts at 2 and lasts 2, so the project is 4 seconds long. The film's missing
  // volume counts as a gain of 1, which is 0 dB, and 'justify' falls back to 'left'.
  expect(project).toMatchObject({
    version: 31,
    metadata: { name: '旧片', duration: seconds(4) },
    settings: { fps: { numerator: 30_000, denominator: 1001 }, background: { type: 'blur' } },
    scenes: [
      {
        bookmarks: [{ time: seconds(1.5) }],
        tracks: {
          main: {
            elements: [{ type: 'video', params: { volume: 0, 'transform.scaleY': 1 } }, { type: 'image' }],
          },
          overlay: [
            { elements: [{ params: { content: '你好', textAlign: 'left', 'transform.positionX': 7 } }] },
          ],
        },
      },
    ],
  });
  expect(project?.scenes[0]?.tracks.audio.map(spans)).toEqual([['sound 1-3']]);
  // Now that the result is stored, the old timeline is gone.
  expect(await timeline.get('timeline')).toBeNull();
});

test('keyframes, masks and volume come through every step; a record that is stuck harms no other', async () => {
  // The ids are made from the times, so each keyframe can be recognised after the migrations.
  const keys = (...pairs: [number, unknown][]) => ({
    keyframes: pairs.map(([time, value]) => ({ id: `k${time}`, time, value })),
  });
  const element = {
    type: 'video',
    startTime: 0,
    duration: 2,
    volume: 0.1,
    transform: { scale: 2, position: { x: 5, y: 0 } },
    masks: [{ stroke: { width: 3 } }],
    animations: {
      channels: {
        'transform.scale': keys([1, 3]),
        'transform.position.x': keys([1, 8]),
        'transform.position.y': keys([0, 10], [2, 20]),
        color: keys([0, '#ff0000'], [1, 'no colour']),
      },
    },
  };
  const scenes = [{ id: 's', isMain: true, tracks: [{ type: 'video', isMain: true, elements: [element] }] }];
  // Its key sorts before 'b', so a run in the order of the keys meets the failure first.
  await projects.set({ key: 'a-stuck', value: { version: 2, metadata: { id: 'a-stuck' } } });
  await projects.set({ key: 'b', value: { version: 2, metadata: { id: 'b' }, scenes } });
  const migrations = projectMigrations.map(step => ({
    ...step,
    run: (input: { projectId: string; project: Plain }) =>
      input.projectId === 'a-stuck' ? Promise.reject(new Error('broken')) : step.run(input),
  }));
  // Steps are counted, not projects: 'b' goes from version 2 to 31 in 29 steps, and the stuck one
  // adds none.
  expect(await runProjectMigrations({ migrations })).toEqual({ migratedCount: 29 });

  const migrated = (await load('b'))?.scenes[0]?.tracks.main.elements[0];
  const key = (at: number, value: number) => ({
    id: `k${at}`,
    time: seconds(at),
    value,
    segmentToNext: 'linear',
  });
  expect(migrated).toMatchObject({
    params: { volume: -20, 'transform.scaleX': 2 },
    masks: [{ params: { feather: 0, strokeColor: '#ffffff', strokeWidth: 3, strokeAlign: 'center' } }],
  });
  // '#ff0000' has red and alpha at 1, green and blue at 0. The keyframe with 'no colour' is
  // dropped, which leaves one key for each component.
  const [none, full] = [{ keys: [key(0, 0)] }, { keys: [key(0, 1)] }];
  // The only x keyframe, 8, holds at all three times, and the element's own x of 5 plays no part.
  // At time 1, y is halfway between 10 and 20. An exact comparison also proves that the bindings
  // and the channels' kinds are gone.
  expect(migrated?.animations).toEqual({
    'transform.scaleX': { keys: [key(1, 3)] },
    'transform.scaleY': { keys: [key(1, 3)] },
    'transform.positionX': { keys: [key(0, 8), key(1, 8), key(2, 8)] },
    'transform.positionY': { keys: [key(0, 10), key(1, 15), key(2, 20)] },
    color: { r: full, g: none, b: none, a: full },
  });
});
