import { execFile } from 'node:child_process';
import { mkdir, mkdtemp, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { promisify } from 'node:util';
import type { OfferedRelease } from '@sandbox/site/state';
import { node } from '@tests/builders/canvas';
import { chromium, type Locator, type Page } from 'playwright';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { unpackRelease } from '@/host/update/archive';
import { freePort } from './freePort';
import { type HostProcess, startHost } from './hostProcess';
import {
  addText,
  button,
  clearFaults,
  isOrderInTheAir,
  logIn,
  nodeOnCanvas,
  openProject,
  openProjectWith,
  patience,
  screenshot,
  sendEvent,
  setFault,
} from './steps';
import { type Device, newDevice, watchForErrors } from './studio';

const slowly = { timeout: 100_000 };
let device: Device;
let installed: string;
let port: number;
let launcher: HostProcess;
let page: Page;

/** The window of the next start whose page has drawn. */
async function nextWindow() {
  await launcher.waitForLine(/renderer-alive/);
  const [context] = (await chromium.connectOverCDP(`http://127.0.0.1:${port}`)).contexts();
  if (context) watchForErrors(context);
  page = context?.pages()[0] as Page;
}

async function restartBy(control: Locator) {
  launcher.output.length = 0;
  await control.click();
  await nextWindow();
}

async function launch() {
  await launcher?.stop();
  const environment = {
    TAVREL_USER_DATA: device.userData,
    TAVREL_BROWSER_SWITCHES: `--headless=new --remote-debugging-port=${port}`,
  };
  launcher = startHost([], environment, join(installed, 'tavrel'));
}
const restart = () => launch().then(nextWindow);

async function releaseThatRuns(script: string) {
  const folder = await mkdtemp(join(device.folder, 'release-'));
  await mkdir(join(folder, 'app/dist/host'), { recursive: true });
  await writeFile(join(folder, 'app/package.json'), '{}');
  await writeFile(join(folder, 'app/dist/host/main.js'), script);
  return folder;
}

function offer(version: string, kind: OfferedRelease['kind'], folder = installed) {
  device.sandbox.site.release = { version, kind, folder };
}
const runningVersion = () => page.evaluate(() => DesktopBridge?.getCurrentVersion?.());

beforeAll(async () => {
  [device, port] = await Promise.all([newDevice(), freePort()]);
  installed = join(device.folder, 'installed');
  const { stdout } = await promisify(execFile)('npx', [
    'tsx',
    'scripts/release.ts',
    join(device.folder, 'feed'),
  ]);
  await unpackRelease(stdout.trim(), installed);
  await writeFile(join(installed, 'installation.json'), JSON.stringify(device.sandbox.installation));
  await restart();
}, 240_000);
afterAll(() => launcher?.stop());

test('an unpacked release finds a newer one and restarts into it, with login and project', {
  timeout: 240_000,
}, async () => {
  await logIn({ page, ...device });
  offer('9.0.0', 'normal');
  await button({ page }, '设置').click();
  await button({ page }, '检查更新').click();
  await page.locator('.cx-btn', { hasText: '检查更新' }).click();
  await button({ page }, '后台下载').click();
  await screenshot({ page }, 'update-settings');
  await page.keyboard.press('Escape');
  const recipe = { prompt: '猫', apiModel: 'parlo-image-2-o2', taskType: 'TXT2IMG' } as const;
  await openProjectWith({ ...device, page }, { name: '更新前', nodes: [node('run', recipe)] });
  await addText({ page }, '还在');
  await setFault(device, { kind: 'hang', path: '/runninghub' });
  await sendEvent({ page }, 'orvex_regenerate', { sourceNodeId: 'run', runInPlace: true });
  await expect.poll(() => isOrderInTheAir({ page }), patience).toBe(true);
  await button({ page }, '返回首页').click();
  const pill = page.getByRole('button', { name: '新版本就绪 · 点击重启更新' });
  await pill.waitFor(slowly);
  await screenshot({ page }, 'update-pill');
  await pill.click();
  await page.getByText('1 个结果还在生成').waitFor();
  await screenshot({ page }, 'update-running-tasks');
  await button({ page }, '继续等待').click();
  await pill.click();
  await restartBy(button({ page }, '仍要关闭'));

  expect(await runningVersion()).toBe('9.0.0');
  await page.getByTitle('用户信息').waitFor();
  await openProject({ page }, '更新前');
  await page.getByText('还在').waitFor();
  expect(await readFile(join(device.userData, 'logs', 'update.log'), 'utf8')).toContain(
    '上次安装已生效：当前 9.0.0',
  );
});

test('a damaged release, and one that cannot start, leave the old one running and say so', async () => {
  const broken = await releaseThatRuns('throw new Error("broken")');
  offer('9.1.0', 'damaged', broken);
  await page.reload();
  await button({ page }, '后台下载').click();
  await page.getByText('下载失败：安装包已损坏').waitFor();
  await screenshot({ page }, 'update-damaged');

  offer('9.1.0', 'normal', broken);
  await button({ page }, '重新下载').click();
  await restartBy(button({ page }, '立即重启更新'));
  await page.getByText('上次更新没有装上。').waitFor();
  await button({ page }, '再试一次').waitFor();
  await screenshot({ page }, 'update-not-applied');
  expect(await runningVersion()).toBe('9.0.0');
  await button({ page }, '稍后提醒').click();
});

test('below the minimum the open project is saved and the studio blocked, offline too, until it is lifted', async () => {
  const blocked = () => page.getByText('需要更新后才能继续使用').waitFor();
  await openProject({ page }, '更新前');
  await addText({ page }, '最后一句');
  await nodeOnCanvas({ page }, 'run').getByText('未命名').click();
  await page.getByLabel('节点名称').fill('写到一半');
  offer('9.2.0', 'forced', await releaseThatRuns(''));
  await page.evaluate(() => {
    const { now } = Date;
    Date.now = () => now() + 60_000;
    dispatchEvent(new Event('focus'));
    Date.now = now;
  });
  await blocked();
  await screenshot({ page }, 'update-blocked');

  await setFault(device, { path: '/api/update', kind: 'refuse', times: 100 });
  await restart();
  await blocked();
  await page.getByText('暂时无法连接更新服务').waitFor();
  expect(await runningVersion()).toBe('9.0.0');

  await clearFaults(device);
  device.sandbox.site.release = undefined;
  await button({ page }, '重新检查').click();
  await button({ page }, '知道了').click();
  await openProject({ page }, '更新前');
  await page.getByText('最后一句').waitFor();
  await page.getByText('写到一半').waitFor();
});

test('a silent release is installed when the studio quits', async () => {
  offer('9.3.0', 'silent', await releaseThatRuns('console.log("the silent one runs")'));
  await page.reload();
  await launcher.waitForLine(/downloaded 9\.3\.0/);
  await launch();
  await launcher.waitForLine(/the silent one runs/);
});
