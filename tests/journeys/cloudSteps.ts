/** What journeys do with projects that are synced. */
import { expect } from 'vitest';
import { button, menuRow, patience, projectItem, readDocument } from './steps';
import type { Studio } from './studio';

type OnPage = Pick<Studio, 'page'>;

export async function chooseInCloudMenu(studio: OnPage, project: string, row: string): Promise<void> {
  const item = projectItem(studio, project);
  await item.hover();
  await item.getByRole('button', { name: '云端同步' }).click();
  await menuRow(studio, row).click();
}

export const waitForBadge = (studio: OnPage, project: string, label: string | RegExp) =>
  projectItem(studio, project).getByText(label).waitFor({ timeout: 40_000 });

export async function downloadProject(studio: OnPage, project: string): Promise<void> {
  await button(studio, '云端项目').click();
  await studio.page.getByRole('checkbox', { name: project }).check();
  await button(studio, '下载到本机 1').click();
  await studio.page.getByRole('dialog').getByText('已在本机').waitFor();
}

/** Waits until the canvas holds these texts and no others. */
export const expectTexts = (studio: OnPage, texts: string[]) =>
  expect
    .poll(async () => JSON.stringify((await readDocument(studio)).nodes).match(/「.+?」/g) ?? [], patience)
    .toSatisfy(
      (found: string[]) =>
        [...new Set(found)].sort().join() ===
        texts
          .map(text => `「${text}」`)
          .sort()
          .join(),
    );

/** Comes back to the window until the studio has seen what another device has saved: it looks every ten seconds at most. */
export const waitForNewer = (studio: OnPage) =>
  expect
    .poll(async () => {
      await studio.page.evaluate(() => window.dispatchEvent(new Event('focus')));
      return button(studio, '加载最新').isVisible();
    }, patience)
    .toBe(true);
