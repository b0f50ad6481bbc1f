/*
 * Lets two studios work in one storage folder and checks that neither loses what the other wrote.
 * Both log in to the same sandbox, and the second is pointed at the first one's folder before the
 * test starts. The test then takes turns between them and ends in a conflict.
 */
import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { beforeAll, expect, test } from 'vitest';
import { expectTexts, waitForNewer } from './cloudSteps';
import { addText, button, goHome, logIn, newProject, openProject, patience } from './steps';
import { openStudio, type Studio } from './studio';

let first: Studio;
let second: Studio;
let root: string;

beforeAll(async () => {
  first = await openStudio();
  second = await openStudio(first.sandbox);
  root = join(first.userData, 'Documents', 'Tavrel');
  for (const studio of [first, second]) await logIn(studio);
  for (const name of ['设置', '存储路径']) await button(second, name).click();
  await second.page.getByLabel('存储路径').fill(root);
  await button(second, '应用路径').click();
  await second.page.getByText('存储路径已应用').waitFor();
}, 120_000);

/** Until the text is in a project's file. */
async function write(studio: Studio, text: string) {
  await addText(studio, `「${text}」`);
  const folder = join(root, 'projects');
  // A file may vanish between listing and reading; it then counts as empty and the poll tries
  // again.
  const files = async () =>
    Promise.all((await readdir(folder)).map(name => readFile(join(folder, name), 'utf8').catch(() => '')));
  await expect.poll(async () => (await files()).join().includes(text), patience).toBe(true);
}

test('two computers on one storage folder: each goes on with what the other has saved, and both keep their work', async () => {
  await newProject(first, '海边');
  await write(first, '甲');
  await goHome(first);
  // It knows the projects of the folder from its start on.
  await second.page.reload();
  await openProject(second, '海边');
  await write(second, '乙');
  await openProject(first, '海边');
  await expectTexts(first, ['甲', '乙']);

  await write(first, '丙');
  await waitForNewer(second);
  // Written on top of the old state while 丙 is already in the folder. Loading the newest drops 丁
  // from the project, so it must be in the backup, which in turn lacks 丙.
  await addText(second, '「丁」');
  await button(second, '加载最新').click();
  await second.page.getByText(/本机版本已备份/).waitFor();
  await expectTexts(second, ['甲', '乙', '丙']);
  await goHome(second);
  await second.page.getByRole('listitem', { name: /海边（本机备份/ }).click();
  await expectTexts(second, ['甲', '乙', '丁']);
}, 120_000);
