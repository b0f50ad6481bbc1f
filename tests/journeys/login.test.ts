/*
 * Runs the login form of one studio against the practice services, by password, text message and
 * scan, and looks into the stored data for secrets. The codes and scans that a phone would deliver
 * are read from the page of the practice services. The tests share the studio and depend on their
 * order: the first ones end logged out, the third ends logged in, and the last needs that login
 * before it changes it. Each helper acts on the page as it stands, so the login form must already
 * be open when one of them types into it.
 */
import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { node } from '@tests/builders/canvas';
import { expect, test } from 'vitest';
import {
  goHome,
  logIn,
  newProject,
  openProjectWith,
  patience,
  practiceLogin,
  readDocument,
  sendEvent,
  setFault,
} from './steps';
import { openStudio } from './studio';

const studio = await openStudio();
/**
 * `page` is taken once and used after `studio.restart()` too, so a restart has to leave this
 * object usable.
 */
const { page, sandbox, userData } = studio;

const tab = (name: string) => page.getByRole('tab', { name }).click();
const agree = () => page.getByLabel('我已阅读并同意').check();
const press = (name: string) => page.getByRole('button', { name, exact: true }).click();
/** Stands in the home's title bar in place of the way to the login. */
const account = page.getByTitle('用户信息');

/** What the practice services show to a newcomer. */
const practicePage = async () => (await fetch(sandbox.address)).text();

/** Scans the shown code as a phone would. The newest of the waiting scans is the one that the page shows. */
async function scan(status = 'confirmed') {
  // The scene is listed only once the page has asked for a code, so the picture must be there
  // before the list is read.
  await page.getByRole('img', { name: '登录二维码' }).waitFor();
  const [, scene] = [...(await practicePage()).matchAll(/scan\?scene=([^"&]+)"/g)].at(-1) ?? [];
  await fetch(`${sandbox.address}/_sandbox/scan?scene=${scene}&status=${status}`, { method: 'POST' });
}

/**
 * The name is the right one in any case. Only the password can be replaced, which is how a refused
 * login is brought about.
 */
async function typePassword(password?: string) {
  const { name, password: right } = await practiceLogin(studio);
  await tab('密码登录');
  await page.getByLabel('用户名或邮箱').fill(name);
  await page.getByLabel('密码', { exact: true }).fill(password ?? right);
}

/**
 * The keys complete the titles of the tests below, and each method ends by submitting, without
 * waiting for the result.
 */
const methods = {
  async 'a password'() {
    await typePassword();
    await press('登录');
  },
  async 'a text message'() {
    await tab('短信登录');
    await page.getByLabel('手机号').fill('13900139000');
    await press('获取验证码');
    // The countdown shows that the request has gone through. Before that, the practice page may
    // not have the code yet.
    await page.getByRole('button', { name: '后重发' }).waitFor();
    const [, code = ''] = /发往 13900139000：<code>(\d{6})/.exec(await practicePage()) ?? [];
    await page.getByLabel('验证码').fill(code);
    await press('登录 / 注册');
  },
  async 'a scan'() {
    await scan();
  },
};

async function filesBelow(folder: string): Promise<string> {
  const entries = await readdir(folder, { recursive: true, withFileTypes: true });
  const files = entries.filter(entry => entry.isFile());
  // In latin1 every byte becomes one character, so databases and other binary files can be
  // searched for a secret as well as text.
  const texts = await Promise.all(files.map(file => readFile(join(file.parentPath, file.name), 'latin1')));
  return texts.join('\n');
}

test.each(Object.entries(methods))(
  'logged in with %s, still logged in after a restart, and no secret left after logging out',
  async (_, logIn) => {
    await press('登录');
    await agree();
    await logIn();
    await account.waitFor();
    await studio.restart();
    await account.waitFor();

    const stored: Record<string, string> = await page.evaluate(
      async () => (await DesktopBridge?.credentials?.readAll()) ?? {},
    );
    const secrets = [stored.corvane_cookies, stored.tavrel_system_token].map(String);
    expect(secrets.every(secret => secret.length > 8)).toBe(true);
    // Only the second secret, the system token, is looked for while the user is logged in. Both
    // are looked for after logging out.
    expect(await page.evaluate(() => JSON.stringify(localStorage))).not.toContain(secrets[1]);

    await account.click();
    await page.getByRole('menuitem', { name: '退出登录' }).click();
    // The files are read only after the login button is back, since logging out may still be
    // clearing them before that.
    await page.getByRole('button', { name: '登录', exact: true }).waitFor();
    const left = (await filesBelow(userData)) + (await page.evaluate(() => JSON.stringify(localStorage)));
    for (const secret of secrets) expect(left).not.toContain(secret);
  },
);

test('each failure says what to do next, and the form keeps what was typed', async () => {
  await press('登录');
  await agree();
  await typePassword('wrong');
  await press('登录');
  await page.getByText('请检查密码是否正确').waitFor();
  expect(await page.getByLabel('密码', { exact: true }).inputValue()).toBe('wrong');

  // The form still holds the wrong password, but the connection breaks before it is judged, so
  // another message must appear. `times: 1` uses the fault up here and spares the logins that
  // follow.
  await setFault(studio, { path: '/api/user/login', kind: 'refuse', times: 1 });
  await press('登录');
  await page.getByText('连接被中断，请重试').waitFor();

  await tab('短信登录');
  await page.getByLabel('手机号').fill('13900139000');
  // No code was asked for, so this one cannot be right.
  await page.getByLabel('验证码').fill('000000');
  await press('登录 / 注册');
  await page.getByText('验证码错误，请核对后重新输入').waitFor();
  expect(await page.getByLabel('手机号').inputValue()).toBe('13900139000');

  await tab('扫码登录');
  await scan('expired');
  await page.getByText('二维码已过期').waitFor();
  await press('刷新二维码');
  await page.getByText('二维码已过期').waitFor({ state: 'detached' });
});

test('who logs in from a project comes back to it', async () => {
  // Clears away the login form that the test before left open.
  await page.reload();
  await newProject(studio, '未登录');
  await page.getByRole('button', { name: '余额' }).click();
  await press('登录');
  await page.getByLabel('我已阅读并同意').check();
  await typePassword();
  await press('登录');
  await page.locator('.react-flow__pane').waitFor();
  await page.getByText('未登录', { exact: true }).first().waitFor();
});

test('a window that was open all the while pays with the key of whoever has logged in since', async () => {
  // A second window in the same browser context, with the same storage. Helpers that get `other`
  // act on this window, while `page` stays the first one.
  const other = { ...studio, page: await studio.context.newPage() };
  await other.page.goto(page.url());
  const recipe = { prompt: '海边的猫', apiModel: 'parlo-image-2-o2', taskType: 'TXT2IMG' } as const;
  // The project is opened before the logout below, so this window lives through the whole change
  // of login without a reload.
  await openProjectWith(other, { nodes: [node('a', recipe)] });
  await goHome(studio);
  await account.click();
  await page.getByRole('menuitem', { name: '退出登录' }).click();
  await logIn(studio);
  const storedKey = () =>
    page.evaluate(async () => (await DesktopBridge?.credentials?.readAll())?.parlo_api_key);
  await expect.poll(storedKey, patience).toMatch(/^sk-/);
  // The key may reach the page a moment later than the store.
  const run = async () => {
    // The status is read before a new run is asked for, so a success shows at the next poll. A run
    // that failed with the old key is started again, but one that is loading is left alone and not
    // ordered twice.
    const status = (await readDocument(other)).nodes[0]?.data?.status;
    if (status !== 'loading' && status !== 'success')
      await sendEvent(other, 'orvex_regenerate', { sourceNodeId: 'a', runInPlace: true });
    return status;
  };
  await expect.poll(run, { ...patience, interval: 1000 }).toBe('success');
});
