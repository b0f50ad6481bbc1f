import { expect, test } from 'vitest';
import { button, logIn, newProject, patience } from './steps';
import { openStudio } from './studio';

const studio = await openStudio();
const { page } = studio;

test('a question is answered piece by piece, and the answer becomes a text node', async () => {
  await logIn(studio);
  await newProject(studio, '对话');
  await button(studio, '展开 AI 对话').click();
  await page.getByLabel('输入消息').fill('什么是升格镜头？');
  await page.keyboard.press('Enter');
  const toCanvas = button(studio, '发送到画布（成为文本节点）');
  await toCanvas.click(patience);
  await page.locator('.react-flow__node').waitFor();
  if (process.env.SHOT) await page.screenshot({ path: process.env.SHOT });
  expect(await page.locator('.react-flow__node').count()).toBe(1);
});
