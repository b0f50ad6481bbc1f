/** The browser edition in a browser that knows nothing of the host. */
import type { SiteState } from '@sandbox/site/state';
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { button, goHome, logIn, menuRow, newProject, openProject, patience, sandboxRequests } from './steps';
import { newBrowserProfile, startBothEditions } from './studio';

const { sandbox, webAddress } = await startBothEditions();

async function openInNewProfile(address: string) {
  const page = await (await newBrowserProfile()).newPage();
  await page.goto(address);
  return { page, sandbox };
}

const web = await openInNewProfile('about:blank');
const { page } = web;

/** Every request and answer of the page, headers included. */
const traffic: Promise<string>[] = [];
page.on('requestfinished', request => {
  const read = async () => {
    const response = await request.response();
    const headers = [await request.allHeaders(), await response?.allHeaders()];
    return JSON.stringify([request.url(), request.postData(), headers, await response?.text()]);
  };
  // A reload takes the last bodies with it.
  traffic.push(read().catch(() => ''));
});

const pictureOn = (page: Page) => page.locator('.react-flow__node img').first();
const showsPicture = (page: Page) =>
  expect
    .poll(() => pictureOn(page).evaluate((image: HTMLImageElement) => image.naturalWidth), patience)
    .toBeGreaterThan(0);

test('a picture is made after a login, and is there after a reload and in another browser', async () => {
  await page.goto(webAddress);
  expect(await page.evaluate(() => typeof DesktopBridge)).toBe('undefined');
  await logIn(web);
  await newProject(web, '雨夜');
  const bar = page.getByRole('region', { name: '中控台' });
  await bar.locator('[contenteditable="true"]').click();
  await page.keyboard.insertText('雨夜的霓虹街道');
  await bar.getByText(/^¥\d/).waitFor();
  await page.keyboard.press('Enter');
  await showsPicture(page);
  await expect.poll(() => sandboxRequests(web, '/api/storage/media/report'), patience).not.toEqual([]);
  await goHome(web);
  await expect
    .poll(() => sandboxRequests(web, '/api/storage/store/projectsIndex/index'), patience)
    .not.toEqual([]);

  await page.reload();
  await page.getByTitle('用户信息').waitFor();
  await openProject(web, '雨夜');
  await showsPicture(page);

  const other = await openInNewProfile(webAddress);
  await logIn(other);
  await openProject(other, '雨夜');
  await showsPicture(other.page);
  await other.page.close();
});

test('what needs the desktop says so', async () => {
  await pictureOn(page).click({ button: 'right' });
  await menuRow(web, '打开文件位置').click();
  await page.getByText(/「打开文件位置」.*桌面/).waitFor();
});

test('no key, token or cookie of the account site has reached the page', async () => {
  const site = (await (await fetch(`${sandbox.address}/_sandbox/site`)).json()) as SiteState;
  const secrets = [
    ...site.apiKeys.map(({ key }) => key),
    ...Object.keys({ ...site.sessions, ...site.systemTokens }),
  ];
  const stored = await page.evaluate(() => JSON.stringify([{ ...localStorage }, { ...sessionStorage }]));
  const seen = [stored, ...(await Promise.all(traffic))].join('\n');
  expect(seen).toContain('Bearer server-managed');
  expect(secrets.filter(secret => seen.includes(secret))).toEqual([]);
  expect(await page.evaluate(() => document.cookie)).toBe('');
});
