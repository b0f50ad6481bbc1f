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

test('a result is shared with all that it was made with, and used again by its finder', async () => {
  const picture = await newPicture(studio, '灯塔');
  await openProjectWith(studio, {
    nodes: [
      node('made', {
        apiModel: 'gpt-image-2',
        taskType: 'T2I',
        image: picture.url,
        prompt: '雾里的灯塔',
        status: 'success',
      }),
    ],
  });
  await nodeOnCanvas(studio, 'made').click({ button: 'right', position: { x: 40, y: 20 } });
  await menuRow(studio, '分享到广场（免费）').click();
  const publishing = dialog('分享到广场（免费）');
  await publishing.getByLabel('标题').fill('雾中灯塔');
  await publishing.getByLabel('分类').click();
  await page.getByPlaceholder('搜索分类…').fill('自');
  await button(studio, '自然').click();
  const intro = publishing.getByLabel('项目介绍');
  await intro.pressSequentially('海边拍的 #夜');
  const suggestions = page.getByRole('listbox', { name: '话题联想' });
  await suggestions.getByRole('option').first().waitFor();
  await screenshot(studio, 'publish-topics');
  await page.keyboard.press('ArrowDown');
  await page.keyboard.press('Enter');
  await expect.poll(() => intro.inputValue()).toBe('海边拍的 #夜景 ');
  await page.keyboard.press('Control+z');
  await expect.poll(() => intro.inputValue()).toBe('海边拍的 #夜');
  await page.keyboard.press('Control+Shift+z');
  await button(studio, '提交审核').click();
  await page.getByText('已提交，等待审核').waitFor();
  await screenshot(studio, 'publish-result');
  await button(studio, '完成').click();
  await expect
    .poll(async () => (await readDocument(studio)).nodes[0]?.data)
    .toMatchObject({ mktSubmission: { reviewStatus: 'pending', kind: 'share' } });

  await fetch(`${studio.sandbox.address}/_sandbox/reviews`, { method: 'POST' });
  await button(studio, '创作广场').click();
  await dialog('创作广场').getByText('雾中灯塔').first().click();
  await button(studio, '加入资产库').click();
  await screenshot(studio, 'plaza-keep');
  await button(studio, '确认保存').click();
  await page.getByText('已加入资产配方').waitFor();
  await button(studio, '直接使用（免费）').click();
  await screenshot(studio, 'plaza-use');
  await button(studio, '填入并打开').click();
  await expect.poll(async () => (await readDocument(studio)).nodes.length, patience).toBe(2);
  expect((await readDocument(studio)).nodes[1]?.data).toMatchObject({
    fromTemplate: true,
    prompt: '雾里的灯塔',
    image: expect.stringMatching(/^http/),
  });
  await screenshot(studio, 'plaza-used');
});
