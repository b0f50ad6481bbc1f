import { expect, test } from 'vitest';
import { button, logIn, newProject, patience, readDocument, sandboxRequests, screenshot } from './steps';
import { openStudio } from './studio';

const studio = await openStudio();
const { page } = studio;

test('a script is spoken, and its sound goes onto the canvas', async () => {
  await logIn(studio);
  await newProject(studio, '配音');
  await page.evaluate(() => window.dispatchEvent(new CustomEvent('orvex_open_speech_editor')));
  await button(studio, '语音合成').click();
  await page.getByRole('textbox', { name: '配音文案' }).click();
  await page.keyboard.type('海边的猫在等一封信。');
  await screenshot(studio, 'speech-1');
  await button(studio, '生成语音').click();
  await screenshot(studio, 'speech-2');
  await button(studio, '导入画布').click(patience);
  await expect.poll(async () => (await readDocument(studio))?.nodes.length, patience).toBe(1);
  await screenshot(studio, 'speech-3');
  expect(await sandboxRequests(studio, '/v1/audio/generations')).toHaveLength(1);
});
