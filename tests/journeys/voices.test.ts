/*
 * Records a voice in the window, has it cloned while the answer to the first request is dropped,
 * and plays the result. The sandbox's list of voices tells whether a repeated attempt made a
 * second one. Then the host is stopped and another window opened on the same device, whose local
 * storage must still name that voice.
 */
import { practiceKey } from '@sandbox/site/state';
import { expect, test } from 'vitest';
import { settingsKeys } from '@/common/settings';
import { button, logIn, newProject, patience, setFault } from './steps';
import { newDevice, openWindow } from './studio';

const device = await newDevice();

test('a voice that the window has recorded is cloned once, though its answer gets lost, and outlives a restart', async () => {
  const { page, host } = await openWindow(device);
  const studio = { ...device, page };
  await logIn(studio);
  await newProject(studio, '配音');
  await button(studio, '配音工具').click();
  await button(studio, '声音复刻').click();
  await button(studio, '去配置').click();
  // The text is inserted into whatever has the focus, so the key field must have it first.
  await page.getByPlaceholder(/^sk-x/).and(page.locator(':focus')).waitFor();
  await page.keyboard.insertText(practiceKey);
  await button(studio, '保存').click();
  await page.keyboard.press('Escape');

  await button(studio, '开始录制').click();
  // Rejects 00:00 and 00:01, so the recording lasts at least two seconds before it is ended.
  await page.getByText(/^00:(?!0[01])\d\d \/ 01:00$/).waitFor();
  await button(studio, '完成录制').click();
  await page.getByRole('switch', { name: '去噪' }).click();
  await page.getByLabel('我已阅读并同意').check();
  await setFault(studio, {
    path: '/dashscope/api/v1/services/audio/tts/customization',
    kind: 'drop-after-accept',
    times: 1,
  });
  await button(studio, '开始复刻').click();
  await page.getByLabel('试听文本').fill('今天的海很安静');
  await button(studio, '合成试听').click();
  await button(studio, '暂停').waitFor();
  const made = Object.keys(device.sandbox.site.madeVoices);
  // Matching a list of one entry also rules out a second voice.
  expect(made).toEqual([expect.stringMatching(/^qwen-tts-vc-myrecordvoi_\d{4}-/)]);

  await button(studio, '音色库').first().click();
  await page.getByRole('tab', { name: '我的音色' }).click();
  const card = page.getByRole('article', { name: '我的音色' });
  await card.hover();
  await card.getByRole('button', { name: '试听', exact: true }).click();
  await expect.poll(() => card.getByRole('button', { name: '停止' }).count(), patience).toBe(1);

  await host.stop();
  const later = await openWindow(device);
  const kept = await later.page.evaluate(key => localStorage.getItem(key), settingsKeys.myVoices);
  expect(kept).toContain(made[0]);
});
