/** What users make for one another: recipes, shared prompts, and works of strangers. */
import { connect, node } from '@tests/builders/canvas';
import { beforeAll, expect, test } from 'vitest';
import { newPicture } from './mediaFiles';
import {
  button,
  clearFaults,
  goHome,
  logIn,
  menuRow,
  newProject,
  nodeOnCanvas,
  openProjectWith,
  patience,
  readDocument,
  sandboxRequests,
  screenshot,
  setFault,
} from './steps';
import { openStudio } from './studio';

const studio = await openStudio();
const { page } = studio;

const dialog = (name: string) => page.getByRole('dialog', { name });

beforeAll(async () => {
  await fetch(`${studio.sandbox.address}/_sandbox/plaza?works=40`, { method: 'POST' });
  await logIn(studio);
});

test('a recipe takes a result and what fed it into another project, without a network', async () => {
  const [sketch, result] = await Promise.all([newPicture(studio, '草图'), newPicture(studio, '成图')]);
  const made = { apiModel: 'gpt-image-2', taskType: 'I2I', quality: '2k', aspectRatio: '16:9' };
  await openProjectWith(studio, {
    nodes: [
      node('sketch', { image: sketch.url }, { at: [-500, 0] }),
      node('result', { ...made, image: result.url, prompt: '照草图上色', status: 'success' }),
    ],
    connections: [connect('sketch', 'result')],
  });
  await nodeOnCanvas(studio, 'result').click({ button: 'right', position: { x: 40, y: 20 } });
  await menuRow(studio, '保存到资产库').click();
  await page.getByLabel('资产名称').fill('上色配方');
  await button(studio, '确认保存').click();
  await page.getByText('已加入资产配方').waitFor();

  await goHome(studio);
  await newProject(studio, '另一个项目');
  await setFault(studio, { kind: 'refuse', path: '/' });
  await button(studio, '资产库').click();
  await dialog('资产管理')
    .getByRole('button', { name: /资产配方/ })
    .click();
  await dialog('资产管理').getByRole('listitem', { name: '上色配方' }).click();
  await screenshot(studio, 'recipe-detail');
  await dialog('配方详情').getByRole('button', { name: '使用该配方' }).click();
  await expect.poll(async () => (await readDocument(studio)).nodes.length, patience).toBe(2);
  await clearFaults(studio);
  const { nodes, connections } = await readDocument(studio);
  expect(nodes.find(({ data }) => 'prompt' in data && data.prompt)?.data).toMatchObject({
    ...made,
    prompt: '照草图上色',
    image: expect.stringMatching(/^asset:/),
  });
  expect(connections).toHaveLength(1);
  await screenshot(studio, 'recipe-used');
});
