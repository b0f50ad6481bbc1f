/*
 * Tests the store of scenes on its own, with a map in place of real storage. Recipes from ../scene
 * are committed to it, and the checks compare three things: the scene in memory, the number of
 * undo steps, and the writes. Because the map outlives a store, a second store can read what the
 * first one wrote. Reading damaged or unreadable scenes is tested here as well.
 */
import { deskWith } from '@tests/builders/directorDesk';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { createDefaultDirectorProject, createDefaultSceneSettings, showProject } from '../document/defaults';
import { readDirectorScene } from '../document/readScene';
import type { DirectorAsset } from '../records';
import { addCameraShot } from '../scene/adding';
import { addObjectFromAsset, takeBackdrop } from '../scene/assets';
import { addCameraCaptures } from '../scene/cameras';
import { clearRecycleBin, deleteObjectsByIds, restoreRecycleEntry } from '../scene/deletion';
import { updateObjectName } from '../scene/objects';
import { selectObject } from '../scene/selection';
import { createDirectorStore } from './createDirectorStore';

const hero = 'char_default_a';
const texts = new Map<string, string>();
const write = vi.fn((key: string, text: string) => void texts.set(key, text));
/**
 * A scope's id is its key here, so the scene of 'node' lies in `texts` under 'node'.
 */
const open = () =>
  createDirectorStore({ fallback: { read: key => texts.get(key) ?? null, write }, keyOf: scope => scope });

beforeEach(() => {
  texts.clear();
  write.mockClear();
});

function openDesk() {
  const desk = open();
  desk.openScopedScene('node');
  // Opening a scope without a scene stores the default one. That write is dropped, so that tests
  // count from zero.
  write.mockClear();
  const rename = (name: string) => desk.commitMutation(scene => updateObjectName(scene, hero, name));
  const name = () => desk.store.getState().project.objects[0]?.name;
  const steps = () => desk.store.getState().undoStack.length;
  return { ...desk, rename, name, steps };
}

test('only an opening without a scene writes one', () => {
  openDesk();
  expect(readDirectorScene(texts.get('node'))?.project.objects).toHaveLength(2);
  const again = open();
  write.mockClear();
  again.openScopedScene('node');
  again.releaseScopedScene();
  expect(write).not.toHaveBeenCalled();
});

test('a scene whose settings were damaged still has room for something new', () => {
  const scene = { scale: 0, position: null, rotation: [0, null, 0], backgroundColor: '#123456' };
  const read = readDirectorScene(JSON.stringify({ ...createDefaultDirectorProject(), scene }));
  expect(read?.project.scene).toEqual({ ...createDefaultSceneSettings(), backgroundColor: '#123456' });
});

test("the user's models show in every scene, and only what a scene uses is stored in it", () => {
  // Both models get the same id on purpose. Merging has to tell them apart, and the second one is
  // then found as 'asset_2'.
  const model = (name: string) => ({
    id: 'asset_1',
    kind: 'prop',
    sourceType: 'model',
    fileName: `${name}.glb`,
    name,
    url: `asset://${name}`,
    assetSource: 'local',
  });
  // Has to be in place before the desk opens, since the library is merged into a scene while it
  // loads.
  vi.stubGlobal('localStorage', { getItem: () => JSON.stringify([model('椅'), model('桌')]) });
  onTestFinished(() => void vi.unstubAllGlobals());
  const desk = openDesk();
  const shown = () => desk.store.getState().project.assets.map(({ name }) => name);
  const stored = () => readDirectorScene(texts.get('node'))?.project.assets.map(({ name }) => name);
  expect([shown(), stored()]).toEqual([['椅', '桌'], []]);
  desk.commitMutation(scene => addObjectFromAsset(scene, 'asset_2'));
  expect(stored()).toEqual(['桌']);
  // A newly added object is selected, which is how the test learns its id.
  const chair = desk.store.getState().selectedObjectIds;
  desk.commitMutation(scene => deleteObjectsByIds(scene, chair));
  // The deleted chair's entry in the recycle bin still uses the model, so the model stays stored
  // until the bin is cleared.
  expect(stored()).toEqual(['桌']);
  desk.commitMutation(clearRecycleBin);
  expect([shown(), stored()]).toEqual([['椅', '桌'], []]);

  // A scene of an earlier version, after a model was deleted from the library.
  const old = { ...createDefaultDirectorProject(), assets: [model('灯')] as DirectorAsset[] };
  // No object uses this lamp, so loading drops it before the library is merged in.
  texts.set('node', JSON.stringify(showProject(old)));
  desk.openScopedScene('node');
  expect(shown()).toEqual(['椅', '桌']);
});

test('a gesture is one step and is stored once, also when nothing is left of it', () => {
  const desk = openDesk();
  desk.beginUndoBatch();
  desk.rename('甲');
  desk.beginUndoBatch();
  desk.rename('乙');
  desk.endUndoBatch();
  desk.endUndoBatch();
  expect([desk.steps(), write.mock.calls.length]).toEqual([1, 1]);
  // The name goes from 乙 to 丙 and back, so the scene equals the batch's snapshot and no step is
  // added. The batch still remembers that something was to be stored, hence the second write.
  desk.beginUndoBatch();
  desk.rename('丙');
  desk.rename('乙');
  desk.endUndoBatch();
  expect([desk.steps(), write.mock.calls.length]).toEqual([1, 2]);
  // Goes straight to the name before the gesture and not to 甲, because the inner batch left no
  // step of its own.
  desk.undo();
  expect([desk.name(), desk.steps()]).toEqual(['角色01', 0]);
});

test('looks and captures are stored and are no steps; undo leaves captures alone', () => {
  const desk = openDesk();
  desk.rename('甲');
  desk.commitUiMutation(scene => selectObject(scene, hero));
  const capture = { trackUndo: false, forcePersist: true };
  desk.commitMutation(scene => addCameraCaptures(scene, null, ['asset://one']), capture);
  expect([desk.steps(), write.mock.calls.length]).toEqual([1, 3]);
  desk.undo();
  expect(desk.store.getState().project.cameras[0]).toMatchObject({
    lastCaptureUrl: 'asset://one',
    captures: [{ index: 1 }],
  });
  // The history is empty by now, so this undo returns early and the writes stay at four: rename,
  // selection, capture and first undo.
  desk.undo();
  expect(write).toHaveBeenCalledTimes(4);
  desk.commitMutation(scene => deleteObjectsByIds(scene, ['cam_object_1']));
  expect(desk.store.getState().project.cameras).toEqual([]);
  desk.undo();
  expect(desk.store.getState().project.cameras[0]?.captures).toHaveLength(1);
});

test('pictures of a camera that undo takes away wait in the recycle bin, however far it goes back', () => {
  const desk = openDesk();
  const project = () => desk.store.getState().project;
  const take = (url: string) =>
    desk.commitMutation(scene => addCameraCaptures(scene, null, [url]), { trackUndo: false });
  /** The cameras that the scene has, and the pictures in the bin. */
  const left = () => [
    project().cameras.length,
    project().recycleBin.map(({ cameras }) => cameras.map(({ captures }) => captures.length)),
  ];
  desk.rename('甲');
  desk.commitMutation(scene => addCameraShot(scene));
  desk.rename('乙');
  take('asset://one');
  // The first undo only takes back 乙. The second removes the new camera, whose one picture moves
  // to the bin. The third returns to a step from before the camera existed, and the picture is
  // still there because each undo also puts lost captures into the steps that remain.
  const undone = [3, 2, 1].map(() => {
    desk.undo();
    return left();
  });
  expect(undone).toEqual([
    [2, []],
    [1, [[1]]],
    [1, [[1]]],
  ]);

  const restore = () =>
    desk.commitMutation(scene => restoreRecycleEntry(scene, project().recycleBin[0]?.id ?? ''));
  restore();
  expect(project().cameras[1]?.captures).toMatchObject([{ dataUrl: 'asset://one' }]);
  // Undoing the restore removes the camera again. Its picture must be back in the bin once, not
  // twice.
  desk.undo();
  expect(left()).toEqual([1, [[1]]]);
});

test('undo takes back what the hand did, and not the backdrop that has come by itself', () => {
  const desk = openDesk();
  desk.rename('甲');
  // `adopt` runs the recipe on the earlier step too. Undo therefore returns to a scene that has
  // the old name and already the backdrop.
  desk.adopt(scene => takeBackdrop(scene, { url: 'asset://sky', name: '天空' }, 'https://x/sky.png'));
  expect(desk.steps()).toBe(1);
  desk.undo();
  const { assets, panoramaAssetId, takenBackdrop } = desk.store.getState().project;
  expect([desk.name(), takenBackdrop]).toEqual(['角色01', 'https://x/sky.png']);
  expect(assets).toMatchObject([{ id: panoramaAssetId, url: 'asset://sky', projectionMode: 'backdrop' }]);
});

test('undo in the middle of a gesture ends it', () => {
  const desk = openDesk();
  desk.rename('甲');
  desk.beginUndoBatch();
  desk.rename('乙');
  // Goes back to before 甲, since the open batch had added no step yet. It also resets the batch,
  // so the `endUndoBatch` that follows finds depth 0 and does nothing. Otherwise it would add a
  // step from the old snapshot.
  desk.undo();
  desk.endUndoBatch();
  expect([desk.name(), desk.steps()]).toEqual(['角色01', 0]);
});

test('the history holds 80 steps', () => {
  const desk = openDesk();
  // Each rename keeps the scene before it. The 81st pushes out the oldest, which had the default
  // name, so the furthest scene left is the one named by the first turn. The last ten of the 90
  // undos find no step.
  for (let turn = 1; turn <= 81; turn += 1) desk.rename(`第${turn}次`);
  for (let turn = 0; turn < 90; turn += 1) desk.undo();
  expect(desk.name()).toBe('第1次');
});

test('a whole project is put in place as one step; what was stored comes back without its history', () => {
  const desk = openDesk();
  desk.replaceProject({ ...deskWith().project, name: '片场' });
  expect([desk.store.getState().project.name, desk.steps()]).toEqual(['片场', 1]);
  // Loads the text that `replaceProject` has just stored, so the name stays while the steps start
  // again from none.
  desk.restoreLatestSnapshot();
  expect([desk.store.getState().project.name, desk.steps()]).toEqual(['片场', 0]);
});

const project = deskWith().project;
// `JSON.stringify` leaves out fields that are undefined, so the last row tests a scene that has no
// `objects` field at all.
test.each([
  ['a bare project is read', project, true],
  ['a scene with its view is read', { ...deskWith(), viewMode: 'camera' }, true],
  ['a newer version is not', { project: { ...project, version: 2 } }, false],
  ['a scene without objects is not', { project: { ...project, objects: undefined } }, false],
])('%s', (_, value, isReadable) => {
  expect(Boolean(readDirectorScene(JSON.stringify(value)))).toBe(isReadable);
});

test('what has lost its place stands in the middle, and every character can be posed', () => {
  // The first object has no transform and the second loses its rig when written as JSON. Reading
  // fills in both, and takes a recycle bin that is no list as empty.
  const objects = [
    { id: 'broken', kind: 'prop' },
    { ...project.objects[0], characterRig: undefined },
  ];
  const read = readDirectorScene(JSON.stringify({ ...project, objects, recycleBin: 'no' }));
  expect(read?.project.objects).toMatchObject([
    { id: 'broken', transform: { position: [0, 0, 0], scale: [1, 1, 1] } },
    { id: hero, characterRig: { posePresetId: 'stand' } },
  ]);
  expect(read?.project.recycleBin).toEqual([]);
});
