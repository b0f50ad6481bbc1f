/*
 * Ends the desktop host with SIGTERM and checks both sides of that: the last edit must be found in
 * a project file on disk, and a page that no longer answers must not hold the host back. Each test
 * opens its own window, because the host is gone when it finishes.
 */
import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { node } from '@tests/builders/canvas';
import { expect, test } from 'vitest';
import { newProject } from './steps';
import { type Device, newDevice, openStudio, openWindow } from './studio';

async function projectsOnDisk({ userData }: Device): Promise<string> {
  const names = await readdir(userData, { recursive: true });
  // Takes either path separator, and just the JSON files that lie directly in a projects folder.
  const files = names.filter(name => /projects[\\/][^\\/]+\.json$/.test(name));
  return (await Promise.all(files.map(name => readFile(join(userData, name), 'utf8')))).join();
}

test('a host that is ended by a signal lets its page save first', async () => {
  const device = await newDevice();
  const { page, host } = await openWindow(device);
  await newProject({ page }, '草稿');
  const last = node('a', { mode: 'TEXT', prompt: '最后一笔' });
  await page.evaluate(added => TavrelDeveloper?.document.setNodes([added]), last);
  await host.stop('SIGTERM');
  expect(await projectsOnDisk(device)).toContain('最后一笔');
});

test('a page that hangs does not keep the host from ending', async () => {
  const { page, host } = await openStudio();
  await page.getByLabel('搜索项目…').waitFor();
  const session = await page.context().newCDPSession(page);
  await session.send('Debugger.enable');
  // While the debugger holds the page's scripts, the page cannot save, so the host has to give up
  // waiting.
  await session.send('Debugger.pause');
  await host.stop('SIGTERM');
  expect(host.output.join()).toContain('did not save in time');
});
