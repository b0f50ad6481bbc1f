import { beforeAll, expect, test } from 'vitest';
import { node } from '../builders/canvas';
import {
  button,
  drag,
  logIn,
  nodeOnCanvas,
  openProjectWith,
  patience,
  placeOn,
  readDocument,
  readNode,
} from './steps';
import { openStudio } from './studio';

const studio = await openStudio();
const { page } = studio;
const viewer = page.getByRole('dialog', { name: '全景查看' });

beforeAll(() => logIn(studio));

test('a panorama is generated, looked around in, and gives four views to the canvas', async () => {
  // Without a graphics card large views take long.
  await page.setViewportSize({ width: 960, height: 600 });
  await openProjectWith(studio, {
    nodes: [
      node(
        'pano',
        { nodeKind: 'panorama', prompt: 'VE720 全景节点' },
        { style: { width: 340, height: 260 } },
      ),
    ],
  });
  const look = (zoom: number) =>
    page.evaluate(given => TavrelDeveloper?.document.setViewport(given), { x: 100, y: 60, zoom });
  await look(0.25);
  await nodeOnCanvas(studio, 'pano').locator('strong').getByText('720 全景节点').waitFor();
  await look(1);
  await nodeOnCanvas(studio, 'pano').getByRole('button', { name: '生成 VE720 全景' }).click();
  const panel = page.getByRole('dialog', { name: '生成 VE720 全景' });
  await panel.getByLabel('提示词').fill('雪山湖泊，位于中央的木屋');
  await panel.getByRole('button', { name: '生成 VE720 全景' }).click();
  const data = async () => (await readNode(studio, 'pano'))?.data;
  await expect.poll(data, { timeout: 60_000 }).toMatchObject({ panoramaStatus: 'ready', status: 'success' });
  await nodeOnCanvas(studio, 'pano').getByRole('button', { name: '环视' }).click();
  await expect
    .poll(() => viewer.getByRole('button', { name: '截取当前视角' }).isEnabled(), patience)
    .toBe(true);
  const [x, y] = await placeOn(viewer.locator('canvas'));
  await drag(studio, [x, y], [x + 200, y + 50]);
  await viewer.getByRole('button', { name: '四视角截图' }).click();
  const captures = async () => (await readDocument(studio)).nodes.filter(({ data }) => data.image).length;
  await expect.poll(captures, { timeout: 60_000 }).toBe(5);
  await viewer.getByRole('button', { name: '长图' }).click();
  await expect
    .poll(() => viewer.getByRole('button', { name: '截取当前视角' }).isEnabled(), patience)
    .toBe(true);
  await button(studio, '添加假人').click();
  await button(studio, '关闭全景查看').click();
  expect(await data()).toMatchObject({ longStripActors: [{ name: '假人1' }], panoramaYaw: 196 });
}, 240_000);
