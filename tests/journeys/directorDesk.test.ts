/*
 * Opens the 3D desk from its canvas node and checks what ends up in that node, where the whole
 * scene is kept as JSON text. The first test covers creating, reopening and refusing a scene. The
 * second moves a figure, adds a crowd, takes a shot and sends it to the canvas, then kills the
 * studio to see what has been kept. Since the desk stores its changes with some delay, the text is
 * polled after each action.
 */
import { expect, test } from 'vitest';
import type { DirectorDeskProject } from '@/workbenches/directorDesk/records';
import { node } from '../builders/canvas';
import {
  button,
  drag,
  goHome,
  isOnDisk,
  openProject,
  openProjectWith,
  patience,
  placeOn,
  readDocument,
  readNode,
  screenshot,
} from './steps';
import { openStudio } from './studio';

const studio = await openStudio();
const { page } = studio;

const deskNode = (fields = {}) =>
  node('desk', { nodeKind: 'director3d', ...fields }, { at: [0, 0], style: { width: 420, height: 320 } });

/**
 * Undefined until the desk has stored a scene for the first time.
 */
const storedText = async () =>
  (await readNode(studio, 'desk'))?.data.directorDeskProject as string | undefined;

const desk = page.getByRole('region', { name: '3D 导演台' });

test('a new desk gets a scene, and one that cannot be read stays as it is', async () => {
  const name = await openProjectWith(studio, { nodes: [deskNode()] });
  await button(studio, '打开').click();
  await desk.waitFor();
  await screenshot(studio, 'director-desk');
  await expect.poll(storedText, patience).toContain('char_default_a');
  const scene = JSON.parse((await storedText()) ?? '') as DirectorDeskProject;
  expect(scene.project.objects).toHaveLength(2);
  await button(studio, '关闭3D 导演台').click();
  await goHome(studio);
  await openProject(studio, name);
  // Compared as text, so opening the project again may not even reorder the fields.
  expect(await storedText()).toBe(JSON.stringify(scene));

  // Valid JSON, but not a scene the desk can read. It has to close by itself and leave the text
  // alone, or the user's data would be replaced by a new scene.
  await openProjectWith(studio, { nodes: [deskNode({ directorDeskProject: '{"project":{"version":2}}' })] });
  await button(studio, '打开').click();
  await page.getByText('场景数据无法读取').waitFor();
  await desk.waitFor({ state: 'detached' });
  expect(await storedText()).toBe('{"project":{"version":2}}');
});

/**
 * Looks for the node by its kind and parses anew at each call. Undefined while there is no scene,
 * which lets the polls go on.
 */
async function scene(): Promise<DirectorDeskProject['project'] | undefined> {
  const { nodes } = await readDocument(studio);
  const text = nodes.find(({ data }) => data.nodeKind === 'director3d')?.data.directorDeskProject;
  return typeof text === 'string' ? (JSON.parse(text) as DirectorDeskProject).project : undefined;
}
const placeOfFigure = async () => (await scene())?.objects[0]?.transform.position ?? [];
const tool = (name: string) =>
  page.getByRole('toolbar', { name: '视口工具栏' }).getByLabel(name, { exact: true });

test('a figure is dragged, a crowd joins it, and the framed shot lands on the canvas', async () => {
  const name = await openProjectWith(studio, { nodes: [deskNode()] });
  await button(studio, '打开').click();
  // In the middle between the side bars.
  const chest = await placeOn(page.getByRole('region', { name: '3D视口', exact: true }), 0.472, 0.5);
  const undo = button(studio, '撤销 ⌘Z');
  // A drag that meets no figure changes nothing, so undo stays disabled and the poll drags again
  // from the same place.
  const push = async () => {
    await drag(studio, chest, [chest[0] + 60, chest[1]]);
    return undo.isEnabled();
  };
  // The figure's file may still be on its way.
  await expect.poll(push, patience).toBe(true);
  await expect.poll(async () => (await placeOfFigure())[0], patience).toBeGreaterThan(0.2);
  // Dragging to the right moves the figure along the floor: its height stays exactly 0, and its
  // depth may change only a little.
  const [, height0, depth = 0] = await placeOfFigure();
  expect([height0, Math.abs(depth) < 0.5]).toEqual([0, true]);
  await undo.click();
  // One undo takes back the whole drag, not just its last step.
  await expect.poll(placeOfFigure, patience).toEqual([0, 0, 0]);

  await tool('添加群众').click();
  await button(studio, '添加').click();
  await tool('画幅').click();
  await button(studio, '16:9').click();
  await button(studio, '截图').click();
  await expect.poll(async () => (await scene())?.cameras[0]?.captures.length, patience).toBe(1);
  await screenshot(studio, 'director-desk');
  await button(studio, '发送到画布').click();
  await desk.waitFor({ state: 'detached' });
  // The desk's own node keeps its shots inside the scene text, so a node with `image` is the one
  // that was sent.
  const picture = async () => (await readDocument(studio)).nodes.find(({ data }) => data.image);
  await expect.poll(async () => (await picture())?.data.image, patience).toMatch(/^asset:/);
  await screenshot(studio, 'director-sent');

  const shot = async () => String((await scene())?.cameras[0]?.lastCaptureUrl);
  await expect.poll(shot, patience).toMatch(/^asset:/);
  const kept = await shot();
  // SIGKILL leaves no time to save anything on the way out, so the picture has to be on the disk
  // before the restart.
  await expect.poll(() => isOnDisk(studio, kept), patience).toBe(true);
  await studio.restart('SIGKILL');
  await openProject(studio, name);
  // The two objects of a new scene and the nine that the crowd adds.
  expect((await scene())?.objects).toHaveLength(11);
  expect(await shot()).toBe(kept);
});
