import { PerspectiveCamera, Vector3 } from 'three';
import { beforeEach, expect, test } from 'vitest';
import { defaultView } from '../document/defaults';
import { roundVector } from '../document/vectors';
import type { Vec3 } from '../records';
import { type AspectFrameRect, computeAspectFrame, type ViewportInsets, viewportInsets } from './aspectFrame';
import { ringAround } from './capture/ring';
import { followPointer } from './drag/ground';
import { axisButtonPlacement, snapToAxis } from './gizmo/orientation';
import { useViewportContextMenu, viewportContextMenu } from './menu/contextMenuStore';
import { rigOrientation } from './objects/rigShape';

test.each<[string, [number, number, number?, ViewportInsets?], AspectFrameRect?]>([
  ['16:9', [1000, 700], { width: 920, height: 517.5, left: 40, top: 91.25 }],
  ['9:16', [1000, 700], { width: 348.75, height: 620, left: 325.625, top: 40 }],
  ['16:9', [1600, 900, 124, viewportInsets(false)], { width: 1000, height: 562.5, left: 260, top: 126.75 }],
  [
    '16:9',
    [900, 700, 124, viewportInsets(false, true)],
    { width: 600, height: 337.5, left: 260, top: 139.25 },
  ],
  ['1:1', [60, 700], { width: 0, height: 0, left: 40, top: 350 }],
  ['auto', [1000, 700], undefined],
])('a frame of %s in a viewport of %j', (id, [width, height, ...room], frame) => {
  expect(computeAspectFrame(id, width, height, ...room)).toEqual(frame);
});

const view = { width: 1000, height: 600 };

function openingCamera() {
  const camera = new PerspectiveCamera(defaultView.fov, view.width / view.height, 0.1, 1000);
  camera.position.set(...defaultView.position);
  camera.lookAt(...defaultView.target);
  camera.updateMatrixWorld();
  return camera;
}

test("a dragged object's foot goes with the pointer, and the sky is no place for it", () => {
  const camera = openingCamera();
  const onScreen = (point: Vec3) => {
    const { x, y } = new Vector3(...point).project(camera);
    return [(x * view.width) / 2, (-y * view.height) / 2];
  };
  const foot: Vec3 = [0.5, 0, 1];
  const follow = followPointer(camera, foot, view);
  const [x = 0, y = 0] = onScreen(foot);
  const [nextX, nextY] = onScreen(follow(60, -20) ?? foot);
  expect([nextX, nextY]).toEqual([expect.closeTo(x + 60), expect.closeTo(y - 20)]);
  expect(follow(0, -500)).toBeUndefined();
});

test('an object at the height of the eye stays near while it is dragged', () => {
  const follow = followPointer(openingCamera(), [0, 1.5, 0], view);
  const [x = 0, y, z = 0] = follow(100, -20) ?? [];
  expect([x, y, z]).toEqual([expect.closeTo(0.84, 1), 1.5, expect.closeTo(-0.17, 1)]);
});

test('the axes of the opening view, and the way along one of them', () => {
  const places = (
    [
      [1, 0, 0],
      [0, 1, 0],
      [0, 0, 1],
      [0, 0, -1],
    ] as Vec3[]
  ).map(axis => axisButtonPlacement(defaultView, axis));
  expect(places).toEqual([
    { left: 57.5, top: 32.5, zIndex: 100 },
    { left: 32.5, top: 7.606, zIndex: 109 },
    { left: 32.5, top: 34.805, zIndex: 200 },
    { left: 32.5, top: 30.195, zIndex: 0 },
  ]);
  const { position } = snapToAxis({ fov: 50, position: [3, 1.05, 4], target: [0, 1.05, 0] }, [0, 0, 1]);
  expect(position).toEqual([0, 1.05, 5]);
});

test('a ring of views starts from the present one, and keeps off the poles', () => {
  const ring = ringAround([0, 1, 0], [0, 1, 4], 4).map(eye => roundVector(eye));
  expect(ring).toEqual([
    [0, 1, 4],
    [4, 1, 0],
    [0, 1, -4],
    [-4, 1, 0],
  ]);
  const above = ringAround([0, 0, 0], [0, 5, 0], 12);
  expect(new Set(above.map(eye => roundVector(eye, 3).join())).size).toBe(12);
});

test.each<Vec3>([
  [3, 1, 4],
  [0, -2, 0],
  [0, 2, 0],
  [-1, 0.2, -3],
])('a camera faces its target at %j', (...target) => {
  const forward = new Vector3(0, 0, 1).applyQuaternion(rigOrientation([0, 0, 0], target));
  expect(forward.distanceTo(new Vector3(...target).normalize())).toBeLessThan(1e-6);
});

beforeEach(() => useViewportContextMenu.setState(useViewportContextMenu.getInitialState()));

test('a right-click opens a menu for what lies below it, and turning the view opens none', () => {
  const press = { pointerId: 1, startX: 100, startY: 100, groundPoint: [1, 2] as [number, number] };
  const menu = () => useViewportContextMenu.getState().menu;
  viewportContextMenu.beginRightPress(press);
  viewportContextMenu.finishRightPress(103, 100);
  expect(menu()).toEqual({ x: 103, y: 100, target: { kind: 'blank', groundPoint: [1, 2] } });
  viewportContextMenu.beginRightPress(press);
  viewportContextMenu.claimObjectHit(1, 'box');
  viewportContextMenu.finishRightPress(100, 100);
  expect(menu()?.target).toEqual({ kind: 'object', objectId: 'box' });
  viewportContextMenu.beginRightPress(press);
  viewportContextMenu.finishRightPress(105, 100);
  expect(menu()).toBeNull();
});
