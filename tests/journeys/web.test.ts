/** The browser edition in a browser that knows nothing of the host. */
import type { SiteState } from '@sandbox/site/state';
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { downloadProject } from './cloudSteps';
import {
  addText,
  button,
  goHome,
  logIn,
  menuRow,
  newProject,
  openProject,
  patience,
  projectItem,
  sandboxRequests,
  submitLogin,
} from './steps';
import { newBrowserProfile, startBothEditions } from './studio';

const { sandbox, webAddress, desktopAddress } = await startBothEditions();

async function openInNewProfile(address: string) {
  // Each call gets a profile of its own, so cookies and storage aren't shared with the pages
  // opened before.
  const page = await (await newBrowserProfile()).newPage();
  await page.goto(address);
  return { page, sandbox };
}

/**
 * Starts on an empty page, so that the listener below is in place before the app sends its first
 * request.
 */
const web = await openInNewProfile('about:blank');
const { page } = web;

/** Every request and answer of the page, headers included. */
const traffic: Promise<string>[] = [];
page.on('requestfinished', request => {
  const read = async () => {
    const response = await request.response();
    // The complete headers include those for cookies, which the plain list leaves out. The last
    // test needs them.
    const headers = [await request.allHeaders(), await response?.allHeaders()];
    return JSON.stringify([request.url(), request.postData(), headers, await response?.text()]);
  };
  // A reload takes the last bodies with it.
  traffic.push(read().catch(() => ''));
});

const pictureOn = (page: Page) => page.locator('.react-flow__node img').first();
/**
 * An image that fails to load is still in the document, but its natural width stays 0, so being
 * present isn't enough.
 */
const showsPicture = (page: Page) =>
  expect
    .poll(() => pictureOn(page).evaluate((image: HTMLImageElement) => image.naturalWidth), patience)
    .toBeGreaterThan(0);

/** Under its own category, with its picture. */
async function libraryShowsPicture(studio: { page: Page }) {
  await button(studio, '资产库').click();
  const library = studio.page.getByRole('dialog', { name: '资产管理' });
  await library.getByRole('button', { name: '街景', exact: true }).click();
  const picture = library.getByRole('listitem', { name: '霓虹' }).locator('img');
  await expect
    .poll(() => picture.evaluate((image: HTMLImageElement) => image.naturalWidth), patience)
    .toBeGreaterThan(0);
  await library.getByRole('button', { name: '关闭' }).click();
  await library.waitFor({ state: 'detached' });
}

test('a picture is made after a login, and is there after a reload', async () => {
  await page.goto(webAddress);
  // Asking for the type doesn't throw when the name was never declared.
  expect(await page.evaluate(() => typeof DesktopBridge)).toBe('undefined');
  await logIn(web);
  await newProject(web, '雨夜');
  const bar = page.getByRole('region', { name: '中控台' });
  await bar.locator('[contenteditable="true"]').click();
  await page.keyboard.insertText('雨夜的霓虹街道');
  // The price has to be there before the prompt is sent.
  await bar.getByText(/^¥\d/).waitFor();
  await page.keyboard.press('Enter');
  await showsPicture(page);
  await pictureOn(page).click({ button: 'right' });
  await menuRow(web, '保存到资产库').click();
  // A picture that was generated here is offered as a recipe first.
  await page.getByRole('button', { name: '素材 存一份作品文件' }).click();
  await page.getByLabel('资产名称').fill('霓虹');
  await button(web, '新建分类').click();
  await page.getByLabel('新分类名称').fill('街景');
  await page.keyboard.press('Enter');
  await button(web, '确认保存').click();
  // Saving goes on after the click, so the test waits until each store has been written to. The
  // desktop in the next test has its own profile and can only find what reached the server.
  for (const store of ['libraryFolders', 'library']) {
    await expect.poll(() => sandboxRequests(web, `/api/storage/store/${store}/`), patience).not.toEqual([]);
  }
  await expect.poll(() => sandboxRequests(web, '/api/storage/media/report'), patience).not.toEqual([]);
  await goHome(web);
  await expect
    .poll(() => sandboxRequests(web, '/api/storage/store/projectsIndex/index'), patience)
    .not.toEqual([]);

  await page.reload();
  await page.getByTitle('用户信息').waitFor();
  await openProject(web, '雨夜');
  await showsPicture(page);
});

test('the desktop opens the same project and library', async () => {
  const desktop = await openInNewProfile(desktopAddress);
  await logIn(desktop);
  // The new profile holds no project yet, so it is fetched before it can be opened.
  await downloadProject(desktop, '雨夜');
  await desktop.page.keyboard.press('Escape');
  await openProject(desktop, '雨夜');
  await showsPicture(desktop.page);
  await libraryShowsPicture(desktop);
  await desktop.page.close();
});

test('what needs the desktop says so', async () => {
  // The project is still open from the first test.
  await pictureOn(page).click({ button: 'right' });
  await menuRow(web, '打开文件位置').click();
  await page.getByText(/「打开文件位置」.*桌面/).waitFor();
  await button(web, '知道了').click();
});

test('a code is redeemed, and the ledger lists it beside the run', async () => {
  await goHome(web);
  await page.getByLabel('搜索暗号领取奖励').fill('LIANXI-2026-0001');
  await page.keyboard.press('Enter');
  await page.getByText('兑换成功，到账 ¥2.50').waitFor();
  await page.getByTitle('用户信息').click();
  await menuRow(web, '账户与权益').click();
  await page.getByText('+¥2.50').waitFor();
  await page.getByText('生成消费').waitFor();
  // A count doesn't wait, so it is taken once both entries are there and the ledger has loaded.
  expect(await page.getByText('加载失败').count()).toBe(0);
  await page.keyboard.press('Escape');
});

test('a logout names once what only this browser has, and leaves nothing else in any tab; the next login has the project again', async () => {
  await openProject(web, '雨夜');
  await button(web, '配音工具').click();
  await button(web, '语音合成').click();
  await page.getByRole('textbox', { name: '配音文案' }).fill('海边的猫在等一封信。');
  await button(web, '生成语音').click();
  await button(web, '导入画布').waitFor(patience);
  await page.keyboard.press('Escape');
  await button(web, '展开 AI 对话').click();
  await page.getByLabel('输入消息').fill('它在等谁？');
  await page.keyboard.press('Enter');
  await button(web, '发送到画布（成为文本节点）').waitFor(patience);
  await goHome(web);

  // A second tab of the same profile shares its login and storage, so the logout in the first tab
  // has to reach it as well.
  const other = { page: await page.context().newPage() };
  await other.page.goto(webAddress);
  await openProject(other, '雨夜');
  // Counts the requests so far that tell the server that a project was left. The logout must add
  // exactly one, though two tabs have the project open.
  const leavings = async () =>
    (await sandboxRequests(web, '/api/storage/projects')).filter(({ path }) => path.endsWith('/leave'))
      .length;
  const before = await leavings();
  await page.getByTitle('用户信息').click();
  await menuRow(web, '退出登录').click();
  await page.getByText(/1 条配音、1 个 AI 对话.*只存在这台浏览器/).waitFor();
  await button(web, '仍要退出').click();
  for (const tab of [web, other]) await button(tab, '登录').first().waitFor();
  expect(await leavings()).toBe(before + 1);
  expect(await projectItem(web, '雨夜').count()).toBe(0);
  await other.page.close();
  // Spreading makes a plain object, which can be passed from the page to the test.
  const settings = await page.evaluate(() => ({ ...localStorage }));
  expect(settings.corvane_browser_owner).toBe('1001');
  // What was written in the project's console waits for its account.
  const kept = Object.keys(settings).filter(key => settings[key].includes('雨夜'));
  expect(kept).toEqual([expect.stringContaining('console_draft')]);

  await logIn(web);
  await openProject(web, '雨夜');
  await showsPicture(page);
  // The draft that was kept through the logout is back in the console.
  await page.getByRole('textbox', { name: '提示词', exact: true }).getByText('雨夜的霓虹街道').waitFor();
  await libraryShowsPicture(web);
});

test('a save that meets a newer version goes on in a copy, and leaving asks nothing more', async () => {
  // The answer of a server that already holds a newer revision than the one being saved.
  const conflict = { status: 409, json: { success: false, code: 'REV_CONFLICT', rev: 99 } };
  const prompt = page.getByRole('textbox', { name: '提示词', exact: true });
  async function editAndLeave() {
    await prompt.fill('写到一半');
    await addText(web, '这边的改动');
    await button(web, '返回首页').click();
  }
  // An autosave that comes first is answered after the click too.
  await page.route('**/commit', route => leaving.then(() => route.fulfill(conflict)), { times: 1 });
  // Nothing may be awaited between setting up the route and this line: its handler reads this
  // constant, and that throws until it has a value. The conflict is then answered only after the
  // click on leaving.
  const leaving = editAndLeave();
  await leaving;
  await button(web, '另存为副本').waitFor();
  // The copy is made empty, and then filled: the user goes on while that is on its way.
  let commits = 0;
  await page.route(
    '**/commit',
    async route => {
      // The second commit is held while another text is added, and sent on afterwards. That text
      // came too late for this upload, so it has to be saved by a later one.
      if (++commits === 2) await addText(web, '上传时的改动');
      await route.continue();
    },
    { times: 2 },
  );
  await button(web, '另存为副本').click();
  await openProject(web, '雨夜（副本）');
  for (const text of ['这边的改动', '上传时的改动'])
    await page.locator('.react-flow__node').getByText(text).waitFor();
  await expect.poll(() => prompt.textContent()).toBe('写到一半');
});

test('the next account gets nothing of the last, also in a page that loads while it is asked about that', async () => {
  // No commit gets through from here on, so the new text exists in this browser alone.
  await page.route('**/commit', route => route.abort());
  await addText(web, '没传上去');
  await button(web, '返回首页').click();
  await page.getByRole('dialog').getByText('只保存在这个浏览器里').waitFor();
  await button(web, '仍要继续').click();
  // Ends the login but leaves the local storage, so the next account meets what the last one left
  // behind.
  await page.context().clearCookies();
  await page.reload();
  await submitLogin(web, { name: 'beiyong', password: 'beiyong123' });
  await button(web, '清除并继续').waitFor();

  // Recording starts just before the reload. While the question is open and the network has gone
  // quiet, there must have been no request to the storage, neither to load nor to upload.
  const asked: string[] = [];
  page.on('request', request => asked.push(request.url()));
  await page.reload();
  await button(web, '清除并继续').waitFor();
  await page.waitForLoadState('networkidle');
  expect(asked.filter(url => url.includes('/api/storage/'))).toEqual([]);

  // Waiting starts before the click, so the answer can't slip by.
  const index = page.waitForResponse('**/store/projectsIndex');
  await button(web, '清除并继续').click();
  expect(await (await index).text()).not.toContain('雨夜');
  expect(await projectItem(web, '雨夜').count()).toBe(0);
});

test('no key, token or cookie of the account site has reached the page', async () => {
  const site = (await (await fetch(`${sandbox.address}/_sandbox/site`)).json()) as SiteState;
  // Sessions and system tokens are filed under their own values, so their keys are what must not
  // turn up.
  const secrets = [
    ...site.apiKeys.map(({ key }) => key),
    ...Object.keys({ ...site.sessions, ...site.systemTokens }),
  ];
  const stored = await page.evaluate(() => JSON.stringify([{ ...localStorage }, { ...sessionStorage }]));
  const seen = [stored, ...(await Promise.all(traffic))].join('\n');
  // Shows that the headers were recorded at all. Without it, an empty record would pass the next
  // check too.
  expect(seen).toContain('Bearer server-managed');
  expect(secrets.filter(secret => seen.includes(secret))).toEqual([]);
  // Scripts see only cookies that aren't marked HttpOnly, and there must be none of those.
  expect(await page.evaluate(() => document.cookie)).toBe('');
});
