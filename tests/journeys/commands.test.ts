import { readFile, rm, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { connect, group, node } from '@tests/builders/canvas';
import { expect, test } from 'vitest';
import type { ContentNode } from '@/canvas/model/records';
import { newFilm, newPicture, newSound } from './mediaFiles';
import {
  button,
  canUndo,
  chooseFiles,
  menuRow,
  newProject,
  nodeOnCanvas,
  openProject,
  openProjectWith,
  patience,
  readDocument,
  screenshot,
  sendEvent,
  switchTheme,
} from './steps';
import { newDevice, openStudio, openWindow } from './studio';

const studio = await openStudio();
await studio.context.grantPermissions(['clipboard-read', 'clipboard-write']);
const [picture, film, sound] = await Promise.all([
  newPicture(studio, '山谷'),
  newFilm(studio, '海边'),
  newSound(studio, '旁白'),
]);

const shown = (id: string, x: number, y: number, parentId?: string) =>
  node(
    id,
    { image: picture.url, status: 'success' },
    { at: [x, y], parentId, width: 533, style: { width: 533, height: 300 } },
  );
const nodes = async () => (await readDocument(studio)).nodes as ContentNode[];
const count = async () => (await nodes()).length;
const said = (text: string) => studio.page.locator('.gtoast-anchor').getByText(text).waitFor();
const press = (keys: string) => studio.page.keyboard.press(keys);
const rightClick = (id: string) => nodeOnCanvas(studio, id).click({ button: 'right' });

/** The canvas without what only tells the selection, and the thumbnails that nodes make for themselves. */
async function content() {
  const { nodes, connections } = await readDocument(studio);
  const byId = (a: { id: string }, b: { id: string }) => a.id.localeCompare(b.id);
  const plain = nodes.map(({ id, position, parentId, data: { thumbnail, ...data } }) => ({
    id,
    position,
    parentId: parentId ?? null,
    data,
  }));
  return {
    nodes: plain.sort(byId),
    connections: connections.map(({ id, source, target }) => ({ id, source, target })).sort(byId),
  };
}

async function open(project: Parameters<typeof openProjectWith>[1]) {
  const name = await openProjectWith(studio, project);
  await studio.page.evaluate(() => TavrelDeveloper?.document.setViewport({ x: 100, y: 100, zoom: 0.45 }));
  return name;
}

/** As the system drops what comes from another program. */
async function drop(
  x: number,
  y: number,
  dropped: { files: string[] } | { links: string[] },
  page = studio.page,
) {
  const system = await page.context().newCDPSession(page);
  const items = 'links' in dropped ? [{ mimeType: 'text/uri-list', data: dropped.links.join('\r\n') }] : [];
  const data = { items, files: 'files' in dropped ? dropped.files : [], dragOperationsMask: 1 };
  for (const type of ['dragEnter', 'dragOver', 'drop'] as const)
    await system.send('Input.dispatchDragEvent', { type, x, y, data });
  await system.detach();
}

async function settledWith(total: number) {
  const done = async () => (await nodes()).filter(({ data }) => data.status !== 'loading').length;
  await expect.poll(done, patience).toBe(total);
}

async function pasteText(text: string, x: number, y: number) {
  await studio.page.evaluate(copied => navigator.clipboard.writeText(copied), text);
  await studio.page.mouse.click(x, y);
  await press('Control+v');
}

/** Takes a gesture back and makes it again, each by one key. */
async function expectOneStep(gesture: () => Promise<unknown>) {
  const before = await content();
  await gesture();
  await expect.poll(content, patience).not.toEqual(before);
  const after = await content();
  await press('Control+z');
  expect(await content()).toEqual(before);
  await press('Control+Shift+z');
  expect(await content()).toEqual(after);
}

test('what is dropped and pasted is there after a restart; what is no medium is refused and leaves nothing', async () => {
  const name = await open({ nodes: [] });
  const [notes, broken] = [join(studio.folder, '合同.pdf'), join(studio.folder, '坏.png')];
  const errorPage = join(studio.folder, '网页.mp4');
  await Promise.all([notes, broken, errorPage].map(path => writeFile(path, 'no medium')));
  const downloads = `${studio.sandbox.address}/downloads`;
  for (const [refused, message] of [
    [{ files: [notes] }, '「合同.pdf」不是图片、视频或音频'],
    [{ files: [broken] }, '「坏.png」已损坏'],
    [{ files: [errorPage] }, '「网页.mp4」已损坏'],
    [{ links: [`${downloads}/plain/gone.png`] }, '链接已失效'],
    [{ links: [picture.url, studio.sandbox.address] }, '这个链接不是图片、视频或音频'],
  ] as [Parameters<typeof drop>[2], string][]) {
    await drop(400, 300, refused);
    await said(message);
  }
  expect([await count(), await canUndo(studio)]).toEqual([0, false]);

  const cat = await newPicture(studio, '猫');
  await expectOneStep(async () => {
    await drop(200, 130, { files: [cat.path, film.path, sound.path] });
    await settledWith(3);
  });
  await rm(cat.path);
  await drop(900, 130, { links: [`${downloads}/redirected/sample.png`] });
  await settledWith(4);
  await pasteText('雨夜，一辆车驶过', 560, 420);
  await pasteText(`${downloads}/plain/sample.png`, 1080, 420);
  await settledWith(6);
  const [first] = await nodes();
  await rightClick(first?.id ?? '');
  await screenshot(studio, 'commands-node-menu');
  await menuRow(studio, '复制图片').click();
  await said('图片已复制到剪贴板');
  // The console has no use for a picture, and passes it on.
  await studio.page.locator('[data-control-history-root] [contenteditable]').first().click();
  await studio.page.mouse.move(800, 420);
  await press('Control+v');
  await settledWith(7);

  const [source, target] = [first, (await nodes())[3]].map(each => nodeOnCanvas(studio, each?.id ?? ''));
  // The view has followed what was pasted, and the console still has the focus.
  await press('Control+0');
  await source?.hover();
  await source?.locator('.react-flow__handle-right > *').hover();
  await studio.page.mouse.down();
  const { x = 0, y = 0 } = (await target?.boundingBox()) ?? {};
  await studio.page.mouse.move(x + 40, y + 40, { steps: 5 });
  await studio.page.mouse.up();
  await expect.poll(async () => (await content()).connections, patience).toHaveLength(1);

  const before = await content();
  await press('Control+s');
  await studio.page.getByText('已保存').first().waitFor();
  await studio.restart();
  await openProject(studio, name);
  const media = ({ data: { mode, image, video, audio, prompt } }: { data: ContentNode['data'] }) => [
    mode,
    image ?? video ?? audio ?? prompt,
  ];
  const after = await nodes();
  expect((await content()).connections).toEqual(before.connections);
  expect(after.map(media).sort()).toEqual((before.nodes as ContentNode[]).map(media).sort());
  expect(after.map(({ data }) => data.mode)).toEqual([
    'IMAGE',
    'VIDEO',
    'AUDIO',
    'IMAGE',
    'TEXT',
    'IMAGE',
    'IMAGE',
  ]);
  const drawn = nodeOnCanvas(studio, first?.id ?? '')
    .locator('img')
    .first();
  await expect
    .poll(() => drawn.evaluate((image: HTMLImageElement) => image.naturalWidth), patience)
    .toBe(640);
  await screenshot(studio, 'commands-imports');
});

test('menus add nodes where they are opened, upload, and make a film of a picture', async () => {
  const { page } = studio;
  await open({ nodes: [shown('a', 0, 0)] });
  await expectOneStep(async () => {
    await page.mouse.click(1000, 140, { button: 'right' });
    await menuRow(studio, '新增节点').hover();
    await menuRow(studio, '视频节点').waitFor();
    await screenshot(studio, 'commands-pane-menu');
    await menuRow(studio, '视频节点').click();
  });
  await expectOneStep(async () => {
    await nodeOnCanvas(studio, 'a').hover();
    await nodeOnCanvas(studio, 'a').locator('.source > span').hover();
    await page.mouse.down();
    await page.mouse.move(700, 260, { steps: 5 });
    await page.mouse.up();
    await page.getByText('引用该节点生成：').waitFor();
    await screenshot(studio, 'commands-connect-menu');
    await menuRow(studio, '图片节点').click();
  });
  expect((await content()).connections).toMatchObject([{ source: 'a' }]);

  await page.mouse.dblclick(200, 420);
  await chooseFiles(menuRow(studio, '上传图片/视频'), sound.path);
  await settledWith(4);
  await rightClick('a');
  await menuRow(studio, '转 MP4').click();
  await said('视频已生成');
  const made = await readFile((await nodes()).at(-1)?.data.localFilePath ?? '');
  expect(made.subarray(4, 8).toString()).toBe('ftyp');

  await page.mouse.click(1340, 480, { button: 'right' });
  const menu = page.getByRole('menu', { name: '画布菜单' });
  await expect
    .poll(async () => menu.evaluate(box => Math.round(innerWidth - box.getBoundingClientRect().right)))
    .toBe(8);
  await menuRow(studio, '新增节点').hover();
  await screenshot(studio, 'commands-edge-menu');
  const [row, subrow] = await Promise.all(
    ['新增节点', '文本节点'].map(name => menuRow(studio, name).boundingBox()),
  );
  expect((subrow?.x ?? 0) + (subrow?.width ?? 0)).toBeLessThan(row?.x ?? 0);
  await press('Escape');
  await press('Escape');
  await menu.waitFor({ state: 'detached' });
});

test('copy, paste, duplicate, group and delete are one step each; a copy reaches another project', async () => {
  const { page } = studio;
  const frame = group('g', { at: [0, 0], style: { width: 1400, height: 480 } });
  await open({
    nodes: [frame, shown('a', 60, 120, 'g'), shown('b', 800, 120, 'g'), shown('c', 1700, 0)],
    connections: [connect('a', 'b')],
  });
  await nodeOnCanvas(studio, 'a').click();
  await nodeOnCanvas(studio, 'b').click({ modifiers: ['Control'] });
  await press('Control+c');
  await page.mouse.move(200, 420);
  await expectOneStep(() => press('Control+v'));
  const [left, right] = (await nodes()).slice(-2);
  expect([left?.parentId, (right?.position.x ?? 0) - (left?.position.x ?? 0)]).toEqual([null, 740]);
  expect((await readDocument(studio)).connections.at(-1)).toMatchObject({
    source: left?.id,
    target: right?.id,
  });

  await expectOneStep(() => press('Control+g'));
  for (const row of ['创建副本', '移出分组', '删除']) {
    await expectOneStep(async () => {
      await rightClick(row === '创建副本' ? 'c' : 'a');
      await menuRow(studio, row).click();
    });
  }

  await open({ nodes: [] });
  await page.mouse.click(400, 300);
  await expectOneStep(() => press('Control+v'));
  const { nodes: pasted, connections } = await content();
  expect([pasted.length, connections.length]).toEqual([2, 1]);
  expect(pasted[0]?.data.image).not.toContain(dirname(picture.path));
});

test('a shortcut is rebound for good, and typing never sets it off', async () => {
  const name = await open({
    nodes: [shown('a', 0, 0), node('t', { mode: 'TEXT', prompt: '字' }, { at: [900, 0] })],
  });
  await sendEvent(studio, 'orvex_show_shortcuts');
  expect(await button(studio, '全部恢复默认').isDisabled()).toBe(true);
  for (const key of ['x', 'm']) {
    await button(studio, '删除 的主键').click();
    await press('Shift');
    await press(key);
  }
  await studio.page.getByText('M 已被「显示 / 隐藏小地图」占用').waitFor();
  await studio.page.setViewportSize({ width: 1200, height: 700 });
  await switchTheme(studio, 'light');
  await screenshot(studio, 'commands-shortcuts');
  await switchTheme(studio, 'dark');
  await studio.page.setViewportSize({ width: 1400, height: 900 });
  await button(studio, '删除 的主键').click();
  await press('Escape');
  expect(await button(studio, '删除 的主键').textContent()).toBe('X');

  await studio.page.reload();
  await openProject(studio, name);
  // The desktop's undo key belongs to the field that has the focus.
  await studio.page.evaluate(() => document.body.appendChild(document.createElement('textarea')).focus());
  await studio.page.keyboard.type('x');
  await press('Control+z');
  expect(await studio.page.locator('textarea:focus').inputValue()).toBe('');
  await nodeOnCanvas(studio, 't').dblclick();
  await studio.page.locator('.react-flow__node [contenteditable]:focus').waitFor();
  await studio.page.keyboard.type('xm');
  await press('Escape');
  await nodeOnCanvas(studio, 'a').click();
  await press('Delete');
  expect(await count()).toBe(2);
  await press('x');
  expect(await nodes()).toMatchObject([{ data: { prompt: expect.stringContaining('xm') } }]);
});

test('a read-only window changes nothing by key, menu, drop or paste, and says why', async () => {
  const name = await open({
    nodes: [shown('a', 0, 0), node('failed', { status: 'error' }, { at: [900, 0] })],
  });
  const writer = studio.page;
  studio.page = await studio.context.newPage();
  await studio.page.goto(writer.url());
  const why = '该项目已在另一个标签页打开，此处为只读';
  // It goes after a few seconds, which a busy machine may need for the canvas.
  await Promise.all([said(why), openProject(studio, name)]);
  const before = await content();

  await rightClick('a');
  await studio.page.getByRole('menu').getByText(why).waitFor();
  await screenshot(studio, 'commands-readonly');
  const offered = await studio.page
    .getByRole('menuitem', { disabled: false })
    .evaluateAll(rows => rows.map(row => row.dataset.key));
  expect(offered).toEqual([
    'copy',
    'copy-to-project',
    'download',
    'save-to-library',
    'copy-image',
    'open-location',
    'media-info',
  ]);
  await menuRow(studio, '复制 Ctrl+C').click();
  const warnings = await studio.page.evaluateHandle(() => {
    const heard: string[] = [];
    addEventListener('global-toast', event => heard.push((event as CustomEvent).detail.message));
    return heard;
  });
  const keys = ['Backspace', 'Control+v', 'Control+g', 'Control+z', 'Control+y', 'Control+Shift+e'];
  for (const key of keys) await press(key);
  await drop(600, 200, { files: [picture.path] });
  await expect.poll(() => warnings.jsonValue(), patience).toEqual(Array(keys.length + 1).fill(why));
  expect(await content()).toEqual(before);
});

test("in the studio's window a file is copied by its path, and once; a folder that takes nothing leaves no node", async () => {
  const window = await openWindow(await newDevice(studio.sandbox));
  const { page } = window;
  await newProject(window, '导入');
  const held = async () => (await readDocument(window)).nodes.map(({ data }) => data.localFilePath);
  const upload = (x: number, ...files: string[]) => drop(x, 120, { files }, page);
  await upload(800, picture.path);
  await expect.poll(held, patience).toEqual([expect.stringMatching(/[\\/]images[\\/]/)]);
  const [copy] = (await held()) as [string];
  await upload(120, picture.path, film.path);
  await expect.poll(held, patience).toEqual([copy, copy, expect.stringMatching(/[\\/]videos[\\/]/)]);
  await page.keyboard.press('Control+z');

  await rm(dirname(copy), { recursive: true });
  await writeFile(dirname(copy), '');
  await upload(120, picture.path);
  await page.getByText('「山谷.png」导入失败').waitFor();
  expect(await held()).toEqual([copy]);
});
