import { cameraWith, deskWith, objectWith } from '@tests/builders/directorDesk';
import { expect, test } from 'vitest';
import { addCrowdCharacters, addGeometryPrimitive } from '../scene/adding';
import { openSceneInspector, selectObject, setActiveCamera, setViewMode } from '../scene/selection';
import { pickInspectorPanel } from './inspector/pickInspectorPanel';
import { buildObjectTree } from './tree/treeRows';

const camera = objectWith('cam_object', { kind: 'camera', linkedCameraId: 'cam_1', name: '旧名' });
const scene = addGeometryPrimitive(
  addCrowdCharacters(
    deskWith({
      objects: [objectWith('hero', { kind: 'character', name: '侦探' }), camera],
      cameras: [cameraWith('cam_1', { name: '机位01' })],
    }),
    { rows: 1, columns: 2, spacing: 1 },
  ),
  'box',
);

test.each([
  ['', [], '侦探 | 群众（1x2） | 立方体 | 机位01'],
  ['', ['crowd_1'], '侦探 | 群众（1x2） 角色01 角色02 | 立方体 | 机位01'],
  ['机位', [], '机位01'],
  ['02', [], '群众（1x2） 角色02'],
])('searching "%s" with %j expanded, the tree shows %s', (query, expandedCrowds, shown) => {
  const { objects, cameras } = scene.project;
  const sections = buildObjectTree(objects, cameras, { query, expandedCrowds });
  const texts = sections.map(({ rows }) => rows.map(({ name }) => name).join(' '));
  expect(texts.filter(Boolean).join(' | ')).toBe(shown);
});

test('the inspector fits the view and the selection', () => {
  const selectedCamera = setActiveCamera(scene, 'cam_1');
  const nothing = selectObject(scene, null);
  const cases = [
    [scene, 'prop'],
    [selectObject(scene, 'hero'), 'character'],
    [selectedCamera, 'camera'],
    [nothing, 'scene'],
    [setViewMode(nothing, 'camera'), 'camera'],
    [openSceneInspector(selectedCamera), 'scene'],
  ] as const;
  expect(cases.map(([desk]) => pickInspectorPanel(desk))).toEqual(cases.map(([, panel]) => panel));
});
