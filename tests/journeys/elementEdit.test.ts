/*
 * Selects four things in a picture by click, rectangle and brush, asks for a change to each, and
 * carries all of them out in one run. The pending changes live in the data of the picture's node,
 * from where `items` reads them after each step. Selecting happens while the services refuse every
 * request, and they are let back in only for the run itself. Places are given as fractions of the
 * edited area.
 */
import { join } from 'node:path';
import sharp from 'sharp';
import { expect, test } from 'vitest';
import { toAssetUrl } from '@/common/assetUrl';
import { readElementEditState } from '@/workbenches/elementEdit/items';
import { node } from '../builders/canvas';
import {
  button,
  clearFaults,
  drag,
  logIn,
  nodeOnCanvas,
  openProjectWith,
  patience,
  placeOn,
  readDocument,
  sandboxTasks,
  setFault,
} from './steps';
import { openStudio } from './studio';

const studio = await openStudio();
const { page } = studio;

/** Four balls in the quarters of a striped wall. */
async function drawBalls(): Promise<string> {
  const path = join(studio.folder, '四个球.png');
  const stripes = Array.from(
    { length: 60 },
    (_, index) => `<rect x="${index * 20}" width="10" height="800" fill="#2a75b5"/>`,
  );
  // The centres lie at 300 or 900 of 1200 and at 200 or 600 of 800, so as fractions each is 0.25
  // or 0.75. The clicks below aim at these.
  const balls = ['#d04020', '#e0b020', '#30a040', '#f0f0f0'].map(
    (color, index) =>
      `<circle cx="${300 + (index % 2) * 600}" cy="${index < 2 ? 200 : 600}" r="90" fill="${color}"/>`,
  );
  const drawing = `<svg width="1200" height="800"><rect width="1200" height="800" fill="#2060a0"/>${stripes.join('')}${balls.join('')}</svg>`;
  await sharp(Buffer.from(drawing)).png().toFile(path);
  return path;
}

const area = page.getByTestId('element-edit-area');

const placeIn = (x: number, y: number) => placeOn(area, x, y);

const say = async (text: string) => {
  await button(studio, '修改').click(patience);
  await page.getByLabel('修改说明').fill(text);
  await page.keyboard.press('Enter');
};

test('things are selected without the services, and all changes are one run', async () => {
  await logIn(studio);
  await openProjectWith(studio, { nodes: [node('picture', { image: toAssetUrl(await drawBalls()) })] });
  const items = async () => {
    const { nodes } = await readDocument(studio);
    return readElementEditState(nodes.find(({ id }) => id === 'picture')?.data ?? {}).items;
  };
  await nodeOnCanvas(studio, 'picture').click({ position: { x: 20, y: 20 } });
  await setFault(studio, { path: '/', kind: 'refuse' });
  await button(studio, '元素编辑').click();
  // The area takes a while to get ready, and clicks have to wait for that.
  await expect.poll(() => area.getAttribute('aria-busy'), patience).toBe('false');

  await page.mouse.click(...(await placeIn(0.25, 0.25)));
  await say('换成篮球');
  // A wrong one is taken back, and not what was done on the canvas before.
  await page.mouse.click(...(await placeIn(0.75, 0.75)));
  // The button shows that the selection has arrived. An earlier undo would take back something
  // else.
  await button(studio, '修改').waitFor(patience);
  await page.keyboard.press('Control+z');
  await expect.poll(async () => (await items()).map(({ prompt }) => prompt), patience).toEqual(['换成篮球']);
  // From (792, 88) to (1008, 312) in the picture, a little wider than the ball, which reaches from
  // 810 to 990 and from 110 to 290.
  await drag(studio, await placeIn(0.66, 0.11), await placeIn(0.84, 0.39));
  await say('换成气球');
  await button(studio, '涂抹').click();
  await page.mouse.move(...(await placeIn(0.2, 0.65)));
  await page.mouse.down();
  const corners: [number, number][] = [
    [0.3, 0.65],
    [0.3, 0.85],
    [0.2, 0.85],
  ];
  // Three sides of a square over the lower left ball, left open on the fourth. The steps between
  // the corners give the brush a line instead of single dots.
  for (const [x, y] of corners) await page.mouse.move(...(await placeIn(x, y)), { steps: 4 });
  await page.mouse.up();
  await say('换成西瓜');
  // Pressed again, the button puts the brush away, so the next click selects a point.
  await button(studio, '涂抹').click();
  await page.mouse.click(...(await placeIn(0.75, 0.75)));
  await button(studio, '移动').click(patience);
  // Starts at (960, 640), about 72 px from the ball's centre and so inside its radius of 90.
  await drag(studio, await placeIn(0.8, 0.8), await placeIn(0.55, 0.6));
  await button(studio, '添加').click();

  const selected = await items();
  expect(selected.map(({ action, input }) => `${action} ${input.tool}`)).toEqual([
    'modify point',
    'modify rect',
    'modify brush',
    'move point',
  ]);
  // The ball itself, not the place that was clicked.
  expect(selected[0]?.bbox.width).toBeCloseTo(180 / 1200, 1);
  // Names in Chinese have to come about while the services are still refusing.
  expect(selected.every(({ name }) => /\p{Script=Han}/u.test(name))).toBe(true);

  await clearFaults(studio);
  const before = (await sandboxTasks(studio)).length;
  await button(studio, '生成').click();
  const result = async () => {
    const { nodes, connections } = await readDocument(studio);
    // Fails while there is no connection yet, and the poll tries again. Exactly one is allowed:
    // four changes lead to one new node.
    expect(connections.map(({ source }) => source)).toEqual(['picture']);
    return nodes.find(({ id }) => id === connections[0]?.target)?.data.status;
  };
  await expect.poll(result, patience).toBe('success');
  // What was carried out isn't offered again, nor in a copy of the picture.
  await expect.poll(items, patience).toEqual([]);
  // One more task than before, not one for each change.
  expect(await sandboxTasks(studio)).toHaveLength(before + 1);
});
