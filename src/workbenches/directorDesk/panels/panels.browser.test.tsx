import { beforeEach, expect, onTestFinished, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { GlobalConfirmHost } from '@/kit/dialogs/GlobalConfirmHost';
import { startTurns } from '@/kit/turns';
import { director, useDirectorStore } from '../store/director';
import { InspectorHost } from './inspector/InspectorHost';
import { useDeskKeys } from './topBar/useDeskKeys';
import { ObjectTree } from './tree/ObjectTree';

const hero = () => useDirectorStore.getState().project.objects.find(({ kind }) => kind === 'character');
const steps = () => useDirectorStore.getState().undoStack.length;

beforeEach(async () => {
  director.openScopedScene(crypto.randomUUID());
  await render(
    <>
      <ObjectTree />
      <InspectorHost />
    </>,
  );
  await page.getByRole('button', { name: /^角色01/ }).click();
});

test('what is typed into a field is one step of the history, however many keys it took', async () => {
  await userEvent.fill(page.getByRole('textbox', { name: '角色位置 X' }), '');
  await userEvent.keyboard('12.5{Enter}');
  expect([hero()?.transform.position[0], steps()]).toEqual([12.5, 1]);
  director.undo();
  await expect.element(page.getByRole('textbox', { name: '角色位置 X' })).toHaveValue('0');
});

test('a press on the next control ends the step of the field before it', async () => {
  await userEvent.fill(page.getByRole('textbox', { name: '角色名称' }), '侦探');
  await page.getByRole('slider', { name: '角色缩放 Y 滑杆' }).click();
  expect([hero()?.name, hero()?.transform.scale[1], steps()]).toEqual(['侦探', 1.6, 2]);
});

test('a number that is pulled back into its range is one step', async () => {
  director.openSceneInspector();
  await userEvent.fill(page.getByRole('textbox', { name: '场景缩放' }), '5');
  await userEvent.keyboard('{Enter}');
  expect([useDirectorStore.getState().project.scene.scale, steps()]).toEqual([3, 1]);
});

test('a held key on a slider is one step, and an emptied scale leaves the figure its size', async () => {
  const slider = page.getByRole('slider', { name: '角色缩放 Y 滑杆' });
  (slider.element() as HTMLElement).focus();
  await userEvent.keyboard('{ArrowRight>5/}');
  expect([hero()?.transform.scale[1], steps()]).toEqual([1.05, 1]);
  await userEvent.fill(page.getByRole('textbox', { name: '角色缩放 Y' }), '');
  await userEvent.keyboard('{Enter}');
  expect(hero()?.transform.scale[1]).toBe(1.05);
});

test('arrow keys walk through the tree, and a name can be typed over', async () => {
  await userEvent.keyboard('{ArrowDown}{Enter}');
  await expect.element(page.getByRole('region', { name: '机位右侧属性面板' })).toBeVisible();
  await page.getByRole('button', { name: /^机位01/ }).dblClick();
  await userEvent.keyboard('全景{Enter}');
  const { cameras, objects } = useDirectorStore.getState().project;
  expect([cameras[0]?.name, objects.find(({ kind }) => kind === 'camera')?.name]).toEqual(['全景', '全景']);
});

test('a picture of a camera from the recycle bin is deleted alone, also when a newer camera has had its number', async () => {
  for (const url of ['asset://old', 'asset://new']) {
    director.addCameraShot();
    director.addCameraCaptures(null, [url]);
    if (url === 'asset://old') director.deleteSelectedObject();
  }
  director.restoreRecycleEntry('bin_1');
  const remove = page.getByRole('button', { name: '删除截图 机位02-截图01' });
  await expect.element(remove).toBeInTheDocument();
  (remove.element() as HTMLElement).click();
  const { cameras } = useDirectorStore.getState().project;
  expect(cameras.map(({ captures }) => captures.map(({ dataUrl }) => dataUrl))).toEqual([
    [],
    ['asset://new'],
    [],
  ]);
});

function Keys() {
  useDeskKeys();
  return null;
}

test.each([
  ['the button beside one of its pictures has deleted that', /^删除截图/],
  ['the question whether to delete its pictures was answered', '清空截图'],
])('Delete leaves the camera alone after %s', async (_name, button) => {
  onTestFinished(startTurns());
  director.addCameraShot();
  director.addCameraCaptures(null, ['asset://picture']);
  await render(
    <aside aria-label="属性">
      <Keys />
      <InspectorHost />
    </aside>,
  );
  await render(<GlobalConfirmHost />);
  const cameras = () => useDirectorStore.getState().project.cameras.length;
  const before = cameras();
  const isGone = () => expect.poll(() => document.querySelector('[aria-modal]') === null).toBe(true);
  const inspector = page.getByRole('complementary');
  await inspector.getByRole('button', { name: button }).click({ force: true });
  if (button === '清空截图') {
    await userEvent.click(document.querySelector('.cx-scrim') as Element, { position: { x: 5, y: 5 } });
    await userEvent.keyboard('{Delete}');
    await isGone();
    await inspector.getByRole('button', { name: button }).click();
    await page.getByRole('button', { name: '清空', exact: true }).click();
  }
  await isGone();
  await expect.poll(() => document.activeElement).toBe(document.body);
  await userEvent.keyboard('{Delete}');
  expect(cameras()).toBe(before);
  await page.getByRole('button', { name: /^机位02/ }).click();
  await userEvent.keyboard('{Delete}');
  expect(cameras()).toBe(before - 1);
});
