/*
 * Exercises the desk's editing functions together: adding, moving, selecting, copying, deleting
 * and restoring objects, along with cameras, captures, backdrops and the geometry beneath them.
 * The functions that edit take a desk and return one, so a test chains calls and can start again
 * from an earlier desk. Many expectations rest on what `deskWith()` holds: a figure at the origin
 * and the camera object `cam_object_1` with its camera `cam_1`. Ids and names are therefore
 * counted on from there.
 */
import { connect, node } from '@tests/builders/canvas';
import { cameraWith, deskWith, objectWith, placeOf } from '@tests/builders/directorDesk';
import { expect, test } from 'vitest';
import type { CanvasNodeData } from '@/canvas/model/records';
import { viewOfCamera } from '../document/cameraViews';
import { offeredBackdrop } from '../document/offeredBackdrop';
import { nearestAngles, transformAt } from '../document/vectors';
import type { DirectorDeskProject, DirectorObject, DirectorTransform, Vec3 } from '../records';
import { addCameraShot, addCrowdCharacters, addGeometryPrimitive, addPresetCharacter } from './adding';
import { objectAnchorPoint } from './anchors';
import { addImportedAsset, addObjectFromAsset, removeImportedAsset, takeBackdrop } from './assets';
import { addCameraCaptures, newCaptures, noteSentCaptures, updateCameraCaptures } from './cameras';
import { copySelection, pasteEntries } from './clipboard';
import { updateCrowdTransform, updateCrowdUniformScale } from './crowds';
import { deleteObjectsByIds, restoreRecycleEntry } from './deletion';
import { updateObjectTransform } from './objects';
import { boneAngles, jointAngle } from './rig';
import { pointToScene, pointToWorld, viewToScene, viewToWorld } from './rootSpace';
import { selectObject, setActiveCamera, toggleObjectSelection } from './selection';
import { steppedValue } from './values';

const quarter = Math.PI / 2;
/**
 * Passes only the desk to `change`, so its optional arguments keep their defaults on every round.
 */
const repeat = (times: number, desk: DirectorDeskProject, change: typeof addPresetCharacter) =>
  Array.from({ length: times }).reduce<DirectorDeskProject>(next => change(next), desk);
const last = ({ project }: DirectorDeskProject) => project.objects.at(-1) as DirectorObject;
const namesOf = (desk: DirectorDeskProject) => desk.project.objects.map(({ id }) => id);
/**
 * Follows the object 'hero', so a desk that uses this camera needs an object with that id.
 */
const follower = cameraWith('cam_1', { targetMode: 'object', targetObjectId: 'hero' });

test('new characters stand beside the others, then behind them; colours go on', () => {
  const one = addPresetCharacter(deskWith());
  expect(last(one)).toMatchObject({ id: 'char_preset_2', name: '角色02', color: '#E0524D' });
  // The middle is taken by the first figure, so column -1 is tried next: a width of 1 and a gap of
  // 0.25 give -1.25.
  expect(placeOf(one, 'char_preset_2')).toEqual([-1.25, 0, 0]);
  // Four figures fill the first row at -1.25, 1.25, -2.5 and 2.5. The fifth opens the next row,
  // which lies 1.25 behind and is shifted by half a column: 0.5 * 1.25 = 0.625.
  expect(last(repeat(5, deskWith(), addPresetCharacter)).transform.position).toEqual([0.625, 0, -1.25]);
  // The height of the point is dropped, since new figures stand on the ground.
  const elsewhere = addPresetCharacter(deskWith(), undefined, { near: [4, 1, 2] });
  expect(last(elsewhere).transform.position).toEqual([4, 0, 2]);
});

test('whatever is added and deleted, no two things share a place or a name', () => {
  const model = { kind: 'prop', fileName: 'chair.fbx', name: '椅子', url: 'chair', assetSource: 'library' };
  let desk = addImportedAsset(deskWith(), model);
  const steps: ((now: DirectorDeskProject) => DirectorDeskProject)[] = [
    addPresetCharacter,
    now => addGeometryPrimitive(now, 'box'),
    now => addObjectFromAsset(now, 'asset_1'),
    now => addCrowdCharacters(now, { rows: 3, columns: 5, spacing: 1.2 }),
    now => addCameraShot(now),
    now => deleteObjectsByIds(now, [now.project.objects.at(-2)?.id ?? '']),
  ];
  for (let turn = 0; turn < 60; turn += 1)
    desk = steps[(turn * 7 + (turn >> 2)) % steps.length]?.(desk) ?? desk;
  const { objects } = desk.project;
  // Makes sure that the desk is crowded enough for the checks below to mean something.
  expect(objects.length).toBeGreaterThan(100);
  expect(new Set(objects.map(({ name }) => name)).size).toBe(objects.length);
  // Cameras are left out because `freePlace` ignores them too.
  const standing = objects.filter(({ kind }) => kind !== 'camera').map(({ transform }) => transform.position);
  // `a !== b` compares references, which keeps a place from being held against itself. Figures are
  // 1 wide, so 0.99 leaves a little room for rounding.
  const isNear = (a: Vec3, b: Vec3) => a !== b && Math.hypot(a[0] - b[0], a[2] - b[2]) < 0.99;
  expect(standing.filter(place => standing.some(other => isNear(place, other)))).toEqual([]);
});

test('a crowd stands on a grid behind the others, and is selected as a whole', () => {
  const desk = addCrowdCharacters(deskWith(), { rows: 2, columns: 3, spacing: 1.5 });
  // The grid's middle lies at z = -1.75, the first multiple of the crowd's step of 0.25 that
  // clears the first figure: half of a depth of 2.5 plus half of 1. The two rows stand 0.75 to
  // either side of it, at -2.5 and -1.
  expect(desk.project.objects.slice(-6).map(({ transform }) => transform.position)).toEqual([
    [-1.5, 0, -2.5],
    [0, 0, -2.5],
    [1.5, 0, -2.5],
    [-1.5, 0, -1],
    [0, 0, -1],
    [1.5, 0, -1],
  ]);
  // Two objects were there and six were added, so 8 means that no colour occurs twice.
  expect(new Set(desk.project.objects.map(({ color }) => color)).size).toBe(8);
  expect(last(desk)).toMatchObject({ id: 'char_preset_7', crowdLabel: '群众（2x3）' });
  expect(desk).toMatchObject({ selectedCrowdId: 'crowd_1', selectedObjectId: 'char_preset_7' });
});

test('primitives share their numbers; the second of a kind is counted', () => {
  // The number in an id counts on across the kinds, while the number in a name counts within one
  // kind. The second box is therefore `geo_box_3`, but 立方体02.
  const box = addGeometryPrimitive(deskWith(), 'box');
  expect(last(box)).toMatchObject({ id: 'geo_box_1', name: '立方体' });
  const sphere = addGeometryPrimitive(box, 'sphere');
  expect(last(sphere)).toMatchObject({ id: 'geo_sphere_2', name: '球体' });
  expect(last(addGeometryPrimitive(sphere, 'box'))).toMatchObject({ id: 'geo_box_3', name: '立方体02' });
});

test('a new camera becomes the active one, and sees what the view shows', () => {
  const plain = addCameraShot(deskWith());
  expect(plain.project).toMatchObject({ activeCameraId: 'cam_2' });
  expect(last(plain)).toMatchObject({ name: '机位02', transform: { position: [2.4, 2.2, 9] } });
  const seeing = addCameraShot(deskWith(), { fov: 35, position: [0, 1, 5], target: [0, 1, 0] });
  // The stored transform lies 1.82 behind the view's position, on the line away from the target: 5
  // + 1.82 = 6.82.
  expect(seeing.project.cameras[1]).toMatchObject({ fov: 35, transform: { position: [0, 1, 6.82] } });
});

test.each<[string, Partial<DirectorObject>, Partial<DirectorTransform>, Vec3]>([
  ['a figure', {}, {}, [0, 1.02, 0]],
  ['a box on its back', { kind: 'prop', geometryType: 'box' }, { rotation: [quarter, 0, 0] }, [0, 0, 0.5]],
  ['a stretched box', { kind: 'prop', geometryType: 'box' }, { scale: [1, 2, 1] }, [0, 1, 0]],
])('cameras look at the middle of %s', (_, fields, placed, anchor) => {
  // A figure's middle is half of its nominal height, 2.04 / 2 = 1.02. A box has its middle 0.5
  // above its origin; a quarter turn about x carries that offset from y to z, and a scale of 2
  // doubles it to 1.
  const transform = { ...transformAt([0, 0, 0]), ...placed };
  expect(objectAnchorPoint(objectWith('it', { ...fields, transform }))).toEqual(anchor);
});

test('a camera follows its object, and keeps its target when only its body moves', () => {
  const desk = deskWith({
    objects: [objectWith('hero'), objectWith('body', { kind: 'camera', linkedCameraId: 'cam_1' })],
    cameras: [follower],
  });
  const walked = updateObjectTransform(desk, 'hero', { position: [3, 0, 1] });
  // The target is the anchor of the moved figure, 1.02 above its new position.
  expect(walked.project.cameras[0]?.target).toEqual([3, 1.02, 1]);
  const moved = updateObjectTransform(walked, 'body', { position: [9, 9, 9] });
  expect(moved.project.cameras[0]).toMatchObject({
    target: [3, 1.02, 1],
    transform: { position: [9, 9, 9] },
  });
  // With its object gone, the camera turns to manual aiming and keeps the last target, so the
  // picture doesn't jump.
  const alone = deleteObjectsByIds(walked, ['hero']);
  expect(alone.project.cameras[0]).toMatchObject({
    targetMode: 'manual',
    targetObjectId: null,
    target: [3, 1.02, 1],
  });
});

test('a crowd is moved as one thing, and an emptied scale leaves it as it is', () => {
  const member = (x: number, scale = 1) =>
    objectWith(`at${x}`, {
      crowdId: 'crowd_1',
      transform: { ...transformAt([x, 0, 0]), scale: [scale, scale, scale] },
    });
  const desk = deskWith({ objects: [member(-1), member(0), member(1)] });
  const turned = updateCrowdTransform(desk, 'crowd_1', { rotation: [0, quarter, 0] });
  // The crowd turns about its middle at x = 0: a quarter turn about y takes [1, 0, 0] to [0, 0,
  // -1]. Each member turns by the same angle, stored with six decimals.
  expect(last(turned).transform).toMatchObject({ position: [0, 0, -1], rotation: [0, 1.570796, 0] });
  // Scaling also spreads the members from the middle, so x goes from 1 to 2.
  expect(last(updateCrowdUniformScale(desk, 'crowd_1', 2)).transform).toMatchObject({
    position: [2, 0, 0],
    scale: [2, 2, 2],
  });
  expect(updateCrowdUniformScale(desk, 'crowd_1', 0)).toEqual(desk);
  // `toBe` asks for the same desk, not an equal one, as nothing is left to change once the scale
  // is dropped.
  expect(updateObjectTransform(desk, 'at0', { scale: [0, 1, 1] })).toBe(desk);
});

test('a turn past a right angle keeps its form', () => {
  // 120° about y, as the handles tell it.
  const told: Vec3 = [Math.PI, Math.PI / 3, Math.PI];
  // The angles [x, y, z] and [x - π, π - y, z - π] describe the same turn, so the told ones also
  // read [0, 2π/3, 0]. That form is the nearer one to the previous angles.
  const [x, y, z] = nearestAngles(told, [0, quarter, 0]);
  expect([x, z].map(Math.round)).toEqual([0, 0]);
  expect(y).toBeCloseTo((2 * Math.PI) / 3);
  expect(nearestAngles([0.1, 0.2, 0.3], [0, 0, 0])).toEqual([0.1, 0.2, 0.3]);
});

test('a capture that was sent is no longer new', () => {
  // Read from the inside out: 'a' is captured, then noted as sent, and only then is 'b' captured.
  const taken = addCameraCaptures(
    noteSentCaptures(addCameraCaptures(deskWith(), 'cam_1', ['a']), ['a']),
    'cam_1',
    ['b'],
  );
  const fresh = ({ project }: DirectorDeskProject) =>
    newCaptures(project.cameras.flatMap(({ captures }) => captures)).map(({ dataUrl }) => dataUrl);
  expect(fresh(taken)).toEqual(['b']);
  expect(fresh(noteSentCaptures(taken, ['b']))).toEqual([]);
});

test('a backdrop that came by itself gives way to another picture, and one of the user stays', () => {
  const picture = (name: string) => ({ name, url: `asset://${name}` });
  const first = takeBackdrop(deskWith(), picture('a'), 'source-a');
  const second = takeBackdrop(first, picture('b'), 'source-b');
  // The first backdrop's asset leaves the project altogether, so replaced pictures don't pile up.
  expect(second.project.assets.map(({ name }) => name)).toEqual(['b']);
  const own = { kind: 'panorama', fileName: 'own.jpg', ...picture('own') };
  const chosen = addImportedAsset(second, own);
  // The same desk comes back, so an offer that is turned down leaves no change behind.
  expect(takeBackdrop(chosen, picture('c'), 'source-c')).toBe(chosen);
});

test('a picture that was generated to surround the viewer does so in any shape, and a photo is a wall', () => {
  const modeOf = (data: CanvasNodeData) => {
    const nodes = [node('desk'), node('picture', { image: 'asset://a', ...data })];
    const canvas = {
      // Only the lookup by id and the connections are given, which is all that the offer needs
      // here.
      node: (id: string) => nodes.find(one => one.id === id),
      connections: [connect('picture', 'desk')],
    };
    const offered = offeredBackdrop('desk', canvas);
    return offered && takeBackdrop(deskWith(), offered, 'source').project.assets[0]?.projectionMode;
  };
  // A generated picture surrounds the viewer unless its mode is 'long-strip'; one that isn't
  // marked as generated becomes a backdrop.
  expect(
    [{ sourceType: 'generated' }, { sourceType: 'generated', panoramaMode: 'long-strip' }, {}].map(modeOf),
  ).toEqual(['equirectangular', 'backdrop', 'backdrop']);
});

test('a camera looks ahead however near its target is', () => {
  // The transform is only 1 away from the target, less than the 1.82 that a new camera stands
  // behind its view. The view must still look towards negative z.
  const near = cameraWith('cam_1', { transform: transformAt([0, 1, 1]), target: [0, 1, 0] });
  const { position, target } = viewOfCamera(near);
  expect(target[2]).toBeLessThan(position[2]);
});

test('no number is given twice to the captures of a camera', () => {
  const three = addCameraCaptures(deskWith(), 'cam_1', ['a', 'b', 'c']);
  // Takes out the middle capture, leaving 1 and 3. Counting the rest would give 3 again, so the
  // next number has to follow the highest one.
  const captures = three.project.cameras[0]?.captures.filter(({ index }) => index !== 2) ?? [];
  const next = addCameraCaptures(updateCameraCaptures(three, 'cam_1', captures), 'cam_1', ['d']);
  expect(next.project.cameras[0]?.captures.map(({ index }) => index)).toEqual([1, 3, 4]);
});

test('what was deleted together comes back together, beside what took its place', () => {
  const model = { kind: 'prop', fileName: 'chair.fbx', name: '椅子', url: 'chair', assetSource: 'library' };
  const desk = addObjectFromAsset(addImportedAsset(deskWith(), model), 'asset_1');
  // Skips the two objects the desk began with. The import places the first chair itself, and
  // `addObjectFromAsset` the second.
  const [, , first = '', second = ''] = namesOf(desk);
  const one = deleteObjectsByIds(desk, [first]);
  // The second chair still uses the model, so its asset stays until that chair is deleted as well.
  expect(one.project.assets).toHaveLength(1);
  const none = deleteObjectsByIds(one, [second, 'cam_object_1']);
  expect(none.project).toMatchObject({ assets: [], cameras: [], activeCameraId: null });

  // The new import takes the freed id `asset_1`. The restored asset must therefore be renamed, and
  // the restored chair must point to the new id.
  const replaced = addImportedAsset(none, model);
  const back = restoreRecycleEntry(replaced, 'bin_2');
  const chair = back.project.objects.find(({ id }) => id === second);
  expect(chair).toMatchObject({ assetRefId: 'asset_1_r2' });
  expect(back.project.assets.map(({ id }) => id)).toEqual(['asset_1', 'asset_1_r2']);
  expect(back.project.cameras.map(({ id }) => id)).toEqual(['cam_1']);
  // The camera comes first although it was named last in the deletion: the order is that of the
  // scene.
  expect(back.selectedObjectIds).toEqual(['cam_object_1', second]);
});

test('a model that left the scene with its last object comes back with any of them, and with a paste', () => {
  const model = { kind: 'prop', fileName: 'chair.fbx', name: '椅子', url: 'chair', assetSource: 'library' };
  const desk = addObjectFromAsset(addImportedAsset(deskWith(), model), 'asset_1');
  const [, , first = '', second = ''] = namesOf(desk);
  const none = deleteObjectsByIds(deleteObjectsByIds(desk, [first]), [second]);
  // The table may take the id that the chair's model had, so the check below compares urls instead
  // of ids. 'bin_1' holds the chair that was deleted while its model was still in use.
  const other = addImportedAsset(none, { ...model, url: 'table' });
  for (const back of [restoreRecycleEntry(other, 'bin_1'), pasteEntries(other, copySelection(desk), 1)]) {
    const { assetRefId } = last(back);
    expect(back.project.assets.find(({ id }) => id === assetRefId)?.url).toBe('chair');
  }
});

test('a crowd member that comes back to its crowd stands alone; a whole crowd stays one', () => {
  const desk = addCrowdCharacters(deskWith(), { rows: 1, columns: 2, spacing: 1 });
  const ids = desk.selectedObjectIds;
  const crowdAfter = (gone: string[]) =>
    last(restoreRecycleEntry(deleteObjectsByIds(desk, gone), 'bin_1')).crowdId;
  // After one deletion the other member still carries `crowd_1`, so the returning one gets a crowd
  // of its own. With both gone, the id is free again.
  expect([crowdAfter(ids.slice(0, 1)), crowdAfter(ids)]).toEqual(['crowd_1_r2', 'crowd_1']);
});

test('the recycle bin keeps the newest 50', () => {
  let desk = deskWith();
  // Each deletion frees `char_preset_2` for the next figure, so the same object id goes into the
  // bin 51 times; the entries need ids of their own.
  for (let turn = 0; turn < 51; turn += 1)
    desk = deleteObjectsByIds(addPresetCharacter(desk), ['char_preset_2']);
  expect(desk.project.recycleBin).toHaveLength(50);
  expect(new Set(desk.project.recycleBin.map(({ id }) => id)).size).toBe(50);
});

test('a copied camera follows the copy of what it followed, whichever was copied first', () => {
  const objects = [objectWith('hero'), objectWith('body', { kind: 'camera', linkedCameraId: 'cam_1' })];
  // In the second order the camera is listed before the figure it follows, so its target's new id
  // can't depend on that order.
  for (const selectedObjectIds of [
    ['hero', 'body'],
    ['body', 'hero'],
  ]) {
    const desk = { ...deskWith({ objects, cameras: [follower] }), selectedObjectIds };
    const pasted = pasteEntries(desk, copySelection(desk), 2);
    expect(pasted.project.cameras[1]).toMatchObject({
      id: 'cam_2',
      name: '机位01',
      targetObjectId: 'char_paste_2',
      target: [1.2, 1.02, 1.2],
    });
  }
  const alone = selectObject(deskWith({ objects, cameras: [follower] }), 'body');
  const copy = pasteEntries(alone, copySelection(alone), 1).project;
  // Copied alone, the camera keeps following the original figure. The empty object matches
  // whatever the first camera holds.
  expect(copy).toMatchObject({ activeCameraId: 'cam_2', cameras: [{}, { targetObjectId: 'hero' }] });
});

// Two digits after a name count as the number of a copy and are replaced: 椅子07 yields 椅子, which is
// free here. A name of digits only is kept whole, and so is a longer number such as 2024.
test.each([
  ['椅子', '椅子02'],
  ['椅子07', '椅子'],
  ['12', '1202'],
  ['展位2024', '展位202402'],
])('the copy of a thing called %s is called %s', (name, expected) => {
  const desk = deskWith({ objects: [{ ...last(addGeometryPrimitive(deskWith(), 'box')), name }] });
  const { id } = last(desk);
  expect(last(pasteEntries(desk, copySelection(selectObject(desk, id)), 1)).name).toBe(expected);
});

test('a pasted crowd is one new crowd; two together are selected as figures', () => {
  const one = addCrowdCharacters(deskWith(), { rows: 1, columns: 2, spacing: 1 });
  const pasted = pasteEntries(one, copySelection(one), 1);
  expect(pasted).toMatchObject({ selectedCrowdId: 'crowd_2' });
  expect(last(pasted).crowdLabel).toBe('群众（1x2）');
  // Selects the members of both crowds by hand, four figures in all.
  const both = { ...pasted, selectedObjectIds: pasted.project.objects.flatMap(o => (o.crowdId ? o.id : [])) };
  const twice = pasteEntries(both, copySelection(both), 1);
  // `selectedCrowdId` can name only one crowd, so it stays empty for two. The copies still form
  // two new crowds, which makes four with the originals.
  expect(twice.selectedCrowdId).toBeNull();
  expect(new Set(twice.project.objects.flatMap(({ crowdId }) => crowdId ?? [])).size).toBe(4);
});

test('a removed model takes all that was made from it', () => {
  const model = { kind: 'prop', fileName: 'Table.FBX', name: '', url: 'table' };
  const desk = addObjectFromAsset(addImportedAsset(deskWith(), model), 'asset_1');
  // The name comes from the file's name without its ending; the import already placed the first
  // table, hence 02.
  expect(last(desk).name).toBe('Table02');
  const removed = removeImportedAsset(desk, 'asset_1');
  expect(removed.project.objects).toHaveLength(2);
  expect(removed).toMatchObject({ selectedObjectId: null, selectedObjectIds: [] });
});

test('selecting a camera object makes its camera active, also when it leaves the selection', () => {
  const desk = setActiveCamera(addCameraShot(deskWith()), 'cam_1');
  expect(desk.selectedObjectId).toBe('cam_object_1');
  const both = toggleObjectSelection(desk, 'cam_object_2');
  expect([both.selectedObjectIds, both.project.activeCameraId]).toEqual([
    ['cam_object_1', 'cam_object_2'],
    'cam_2',
  ]);
  // The camera of the toggled object becomes active, not that of the object left in the selection,
  // so the two differ here.
  const one = toggleObjectSelection(both, 'cam_object_1');
  expect([one.selectedObjectId, one.project.activeCameraId]).toEqual(['cam_object_2', 'cam_1']);
});

test('the way through the scene root leads back', () => {
  // Three different angles are used because undoing them in the wrong order wouldn't lead back to
  // the start.
  const root = { scale: 2, position: [1, 2, 3], rotation: [0.3, 0.8, -0.4] } satisfies Parameters<
    typeof pointToWorld
  >[1];
  // Scale comes first, then the turn, then the position: [1, 0, 0] grows to [2, 0, 0], turns to
  // [0, 0, -2] and lands on [1, 2, 1].
  expect(pointToWorld([1, 0, 0], { ...root, rotation: [0, quarter, 0] }).map(Math.round)).toEqual([1, 2, 1]);
  for (const [axis, value] of pointToScene(pointToWorld([4, 5, 6], root), root).entries()) {
    expect(value).toBeCloseTo(4 + axis);
  }
  const view = { fov: 50, position: [0, 1, 5], target: [0, 1, 0] } satisfies Parameters<
    typeof viewToWorld
  >[0];
  expect(viewToScene(viewToWorld(view, root), root).position[2]).toBeCloseTo(5);
});

test('joints of the procedural figure turn no further than its body can', () => {
  const controls = { 'head.yaw': 120, 'leftElbow.bend': 90 };
  expect(jointAngle(controls, 'head.yaw', 'chibi')).toBeCloseTo((58 * Math.PI) / 180);
  // An unknown build counts as a mannequin with a limit of 90 degrees, so 120 is cut to a right
  // angle.
  expect(jointAngle(controls, 'head.yaw', 'giant')).toBeCloseTo(quarter);
  expect(boneAngles(controls, 'leftElbow')).toEqual([0, 0, -quarter]);
});

// Steps start from the value itself and don't snap to a grid: 1.25 becomes 1.35. Float noise must
// not show, as 0.1 + 0.2 would give 0.30000000000000004, and 9 + 5 stops at the maximum of 10.
test.each([
  [1.25, 1, { step: 0.1 }, '1.35'],
  [0.1, 2, { step: 0.1 }, '0.3'],
  [9, 5, { max: 10 }, '10'],
  ['', -1, {}, '-1'],
])('%s after %i steps of %o is %s', (value, steps, range, text) => {
  expect(steppedValue(value, steps, range)).toBe(text);
});
