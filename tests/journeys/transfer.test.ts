import { expect, test } from 'vitest';
import { connect, node } from '../builders/canvas';
import {
  button,
  goHome,
  menuRow,
  nodeOnCanvas,
  openProject,
  openProjectWith,
  patience,
  readDocument,
} from './steps';
import { openStudio } from './studio';

test('nodes move into another project once no other tab has it, and a second tab takes over from the first', async () => {
  const studio = await openStudio();
  const { page } = studio;
  await openProjectWith(studio, {
    name: '目标',
    nodes: [node('old', { mode: 'TEXT' }, { at: [100, 50], width: 300 })],
  });
  await openProjectWith(studio, {
    name: '来源',
    nodes: [node('a', { mode: 'TEXT' }), node('b', { mode: 'TEXT' }, { at: [500, 0] })],
    connections: [connect('a', 'b')],
  });
  const tab = { page: await studio.context.newPage() };
  await tab.page.goto(await studio.host.address());
  await openProject(tab, '目标');

  await nodeOnCanvas(studio, 'a').click({ button: 'right' });
  await menuRow(studio, '移动到项目').click();
  async function move() {
    await button(studio, '目标 1 节点').click();
    await button(studio, '移动').click();
  }
  await move();
  await page.getByText('目标项目正在另一个标签页编辑').waitFor();
  expect((await readDocument(studio)).nodes).toHaveLength(2);

  await goHome(tab);
  await move();
  await button(studio, '跳转过去').click();
  await expect.poll(async () => (await readDocument(studio)).nodes[0]?.id, patience).toBe('old');
  const { nodes, selectedNodeIds } = await readDocument(studio);
  expect(nodes).toMatchObject([{ id: 'old' }, { id: selectedNodeIds[0], position: { x: 480, y: 50 } }]);

  await openProject(tab, '来源');
  expect(await readDocument(tab)).toMatchObject({ nodes: [{ id: 'b' }], connections: [] });
  await goHome(tab);
  await openProject(tab, '目标');
  await button(tab, '改为编辑').click();
  await tab.page.getByText('请先关闭那个标签页').waitFor();
  await goHome(studio);
  await button(tab, '改为编辑').click();
  await button(tab, '改为编辑').waitFor({ state: 'hidden' });
});
