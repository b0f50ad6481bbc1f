/** What many journeys do. Each step takes a studio, or the part of one that it needs. */

import { mkdir, readdir, readFile, rename, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { AcceptedRequest } from '@sandbox/context';
import type { Fault } from '@sandbox/faults';
import type { SandboxTask } from '@sandbox/tasks';
import { BlobReader, TextWriter, ZipReader } from '@zip.js/zip.js';
import type { Locator } from 'playwright';
import type { CanvasConnection, CanvasNode, CanvasViewport } from '@/canvas/model/records';
import { wait } from '@/common/async';
import { databases } from '@/common/databases';
import type { WindowEventName, WindowEvents } from '@/common/windowEvents';
import type { Studio } from './studio';

type OnPage = Pick<Studio, 'page'>;
type OnSandbox = { sandbox: { address: string } };

/** For `expect.poll`: a busy machine takes its time. */
export const patience = { timeout: 20_000 };

/** The browser itself evaluates this one, in no time. */
const notPutAway = 'xpath=//*[self::button or @role="button"][not(ancestor::*[@inert])]';

/** One that can be pressed. A panel that slides away still shows its own for a while, and Playwright would wait for it. */
export const button = ({ page }: OnPage, name: string) =>
  page.getByRole('button', { name, exact: true }).and(page.locator(notPutAway));

/** Presses what opens the file dialog, and chooses. */
export async function chooseFiles(opener: Locator, ...paths: string[]): Promise<void> {
  const dialog = opener.page().waitForEvent('filechooser');
  await opener.click();
  await (await dialog).setFiles(paths);
}

/** A place on what is shown, in shares of its width and height. */
export async function placeOn(target: Locator, x = 0.5, y = 0.5): Promise<[number, number]> {
  const box = await target.boundingBox();
  if (!box) throw new Error(`${target} is not on screen.`);
  return [box.x + box.width * x, box.y + box.height * y];
}

export async function drag({ page }: OnPage, [x, y]: [number, number], [toX, toY]: [number, number]) {
  await page.mouse.move(x, y);
  await page.mouse.down();
  await page.mouse.move(toX, toY, { steps: 5 });
  await page.mouse.up();
}

/** The name and password that the practice services show to a newcomer. */
export async function practiceLogin({ sandbox }: OnSandbox) {
  const practicePage = await (await fetch(sandbox.address)).text();
  const [, name = '', password = ''] =
    /用户名 <code>(.+?)<\/code> 密码 <code>(.+?)<\/code>/.exec(practicePage) ?? [];
  return { name, password };
}

/** From the home, back to the home. */
export async function logIn(studio: OnPage & OnSandbox, { remember = false } = {}): Promise<void> {
  await submitLogin(studio, { ...(await practiceLogin(studio)), remember });
  await studio.page.getByTitle('用户信息').waitFor();
}

/** From the home, as far as the login's button. */
export async function submitLogin(
  studio: OnPage,
  { name = '', password = '', remember = false },
): Promise<void> {
  const { page } = studio;
  // The browser edition's empty home offers it too.
  await button(studio, '登录').first().click();
  await page.getByLabel('我已阅读并同意').check();
  await page.getByRole('tab', { name: '密码登录' }).click();
  await page.getByLabel('用户名或邮箱').fill(name);
  await page.getByLabel('密码', { exact: true }).fill(password);
  if (remember) await page.getByLabel('记住密码').check();
  await button(studio, '登录').click();
}

export const projectItem = ({ page }: OnPage, name: string) =>
  page.getByRole('listitem', { name, exact: true });

const waitForCanvas = ({ page }: OnPage) => page.locator('.react-flow__pane').waitFor();

/** From the home into a new, empty project. */
export async function newProject(studio: OnPage, name: string): Promise<void> {
  await studio.page.getByRole('button', { name: /^创建新项目/ }).click();
  await studio.page.getByLabel('项目名称').fill(name);
  await studio.page.keyboard.press('Enter');
  await waitForCanvas(studio);
}

export async function openProject(studio: OnPage, name: string): Promise<void> {
  await projectItem(studio, name).click();
  await waitForCanvas(studio);
}

export async function goHome(studio: OnPage): Promise<void> {
  await button(studio, '返回首页').click();
  await studio.page.getByLabel('搜索项目…').waitFor();
}

export interface GivenProject {
  /** Made with `node`, `group` and `connect` of tests/builders/canvas; their media with mediaFiles.ts. */
  nodes: CanvasNode[];
  connections?: CanvasConnection[];
  viewport?: CanvasViewport;
  name?: string;
}

let importedProjects = 0;

/**
 * Into what this device has stored, as it is: an import would take the nodes for somebody else's. No function
 * in it has a name, or the benchmarks' compiler adds a call that the page doesn't know.
 */
const storeCanvas = ({ page }: OnPage, projectName: string, canvas: object) =>
  page.evaluate(
    ({ databaseName, projectName, canvas }) =>
      new Promise<void>((resolve, reject) => {
        const opening = indexedDB.open(databaseName);
        opening.onerror = () => reject(opening.error);
        opening.onsuccess = () => {
          const change = opening.result.transaction('projects', 'readwrite');
          const reading = change.objectStore('projects').openCursor();
          reading.onsuccess = () => {
            const cursor = reading.result;
            if (cursor?.value.projectName === projectName) cursor.update({ ...cursor.value, ...canvas });
            cursor?.continue();
          };
          change.onabort = () => reject(change.error);
          change.oncomplete = () => {
            opening.result.close();
            resolve();
          };
        };
      }),
    { databaseName: databases.studio.name, projectName, canvas },
  );

/** Makes a project that holds this, and opens it. Leaves an open project first. Answers the project's name. */
export async function openProjectWith(
  studio: Pick<Studio, 'page' | 'folder'>,
  { name = `项目 ${++importedProjects}`, connections = [], ...content }: GivenProject,
): Promise<string> {
  const file = join(studio.folder, `${name}.json`);
  await writeFile(file, JSON.stringify({ projectName: name, connections, ...content }));
  if (await button(studio, '返回首页').isVisible()) await goHome(studio);
  await chooseFiles(button(studio, '导入'), file);
  await projectItem(studio, name).waitFor();
  await storeCanvas(studio, name, { nodes: content.nodes, connections });
  await openProject(studio, name);
  return name;
}

/** A node as the canvas shows it. */
export const nodeOnCanvas = ({ page }: OnPage, id: string) =>
  page.locator(`.react-flow__node[data-id="${id}"]`);

export const menuRow = ({ page }: OnPage, name: string) => page.getByRole('menuitem', { name });

/** Chooses a row of the project menu in the left rail. */
export async function chooseInProjectMenu(studio: OnPage, name: string): Promise<void> {
  await button(studio, '项目').click();
  await menuRow(studio, name).click();
}

/** Exports the open project, and answers the package's files as texts. */
export async function exportedEntries(studio: OnPage): Promise<Record<string, string>> {
  const download = studio.page.waitForEvent('download');
  await chooseInProjectMenu(studio, '导出项目包');
  const zip = new ZipReader(new BlobReader(new Blob([await readFile(await (await download).path())])));
  const files = (await zip.getEntries()).filter(entry => !entry.directory);
  return Object.fromEntries(
    await Promise.all(files.map(async file => [file.filename, await file.getData(new TextWriter())])),
  );
}

/** Adds a text node where the canvas is empty, and writes in it. */
export async function addText(studio: OnPage, text: string): Promise<void> {
  const { page } = studio;
  const row = menuRow(studio, '文本节点');
  // A dialog may just be going, or a project coming: as a user does, it tries again.
  for (let tries = 0; tries < 10 && !(await row.isVisible()); tries++) {
    const [x, y] = await page.evaluate(() => {
      const spots = Array.from({ length: 400 }, (_, at) => [
        160 + (at % 20) * 50,
        110 + Math.floor(at / 20) * 40,
      ]);
      return (
        spots.find(([x = 0, y = 0]) => document.elementFromPoint(x, y)?.matches('.react-flow__pane')) ?? []
      );
    });
    if (x && y) await page.mouse.dblclick(x, y);
    await row.waitFor({ timeout: 2000 }).catch(() => {});
  }
  await row.click();
  await page.locator('.react-flow__node [contenteditable]:focus').waitFor();
  await page.keyboard.insertText(text);
}

const lastRunAt = new WeakMap<object, number>();

/** The console's run button. It refuses a press within two seconds of the last, which only a journey manages. */
export async function pressRun(studio: OnPage): Promise<void> {
  await wait(Math.max(0, (lastRunAt.get(studio.page) ?? 0) + 2100 - Date.now()));
  await button(studio, '生成').click();
  lastRunAt.set(studio.page, Date.now());
}

/** Waits until the view stands still: what was measured before lies elsewhere by then. */
export const viewAtRest = ({ page }: OnPage) => page.locator('body:not(.canvas-interacting)').waitFor();

/** What the open project holds now. */
export function readDocument({ page }: OnPage) {
  return page.evaluate(() => {
    if (!TavrelDeveloper) throw new Error('The page does not run on practice services.');
    const { nodes, connections, selectedNodeIds, viewport } = TavrelDeveloper.document;
    return { nodes, connections, selectedNodeIds, viewport };
  });
}

/** What the open project holds of a node now. */
export const readNode = async (studio: OnPage, nodeId: string) =>
  (await readDocument(studio)).nodes.find(({ id }) => id === nodeId);

/** Asks the page for something as its other parts do. */
export const sendEvent = <Name extends WindowEventName>(
  { page }: OnPage,
  name: Name,
  detail?: WindowEvents[Name],
): Promise<void> =>
  page.evaluate(event => void window.dispatchEvent(new CustomEvent(event.name, event)), {
    name: name as string,
    detail: detail as unknown,
  });

export const canUndo = ({ page }: OnPage) => page.evaluate(() => TavrelDeveloper?.canUndo());

/** Wherever the page is, without a reload. */
export function switchTheme({ page }: OnPage, theme: 'dark' | 'light' | 'eye-care'): Promise<void> {
  return page.evaluate(id => TavrelDeveloper?.setTheme(id), theme);
}

/** Writes `name.png` into the folder that TAVREL_SHOTS names, or else into test-results. */
export async function screenshot({ page }: OnPage, name: string): Promise<void> {
  const folder = process.env.TAVREL_SHOTS ?? join(import.meta.dirname, '../../test-results');
  await mkdir(folder, { recursive: true });
  await page.screenshot({ path: join(folder, `${name}.png`), animations: 'disabled' });
}

async function askSandbox<Answer>({ sandbox }: OnSandbox, path: string, init?: RequestInit): Promise<Answer> {
  return (await fetch(`${sandbox.address}/_sandbox/${path}`, init)).json();
}

/** The tasks that the services have accepted, and would have charged. */
export const sandboxTasks = (studio: OnSandbox) => askSandbox<SandboxTask[]>(studio, 'tasks');

/** The requests that the services have accepted, newest last. */
export async function sandboxRequests(studio: OnSandbox, pathStart = ''): Promise<AcceptedRequest[]> {
  const requests = await askSandbox<AcceptedRequest[]>(studio, 'log');
  return requests.filter(({ path }) => path.startsWith(pathStart));
}

/** Whether a project's file holds this text. What the title bar calls saved may be what was there before. */
export async function isOnDisk({ userData }: { userData: string }, text: string): Promise<boolean> {
  const files = (await readdir(userData, { recursive: true })).filter(file => /projects.*\.json$/.test(file));
  const contents = await Promise.all(files.map(file => readFile(join(userData, file), 'utf8')));
  return contents.some(content => content.includes(text));
}

/** Nothing more can be stored as a file; answers how to end that. */
export async function fillDisk({ userData }: { userData: string }): Promise<() => Promise<void>> {
  const store = join(userData, 'assets', 'cache');
  await mkdir(store, { recursive: true });
  await rename(store, `${store}-aside`);
  await writeFile(store, '');
  return async () => {
    await rm(store);
    await rename(`${store}-aside`, store);
  };
}

/** Whether an order has left, and nobody knows yet what came of it. */
export const isOrderInTheAir = ({ page }: OnPage) =>
  page.evaluate(async () => {
    const { held = [] } = await navigator.locks.query();
    return held.some(({ name }) => name?.endsWith('order-in-the-air'));
  });

export const setFault = (studio: OnSandbox, fault: Fault) =>
  askSandbox(studio, 'faults', { method: 'POST', body: JSON.stringify(fault) });

export const clearFaults = (studio: OnSandbox) => askSandbox(studio, 'faults', { method: 'DELETE' });
