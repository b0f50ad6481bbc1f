/*
 * Tests the page around the cut editor: opening, theme, layout and the message bridge between the
 * editor's frame and its parent. The tests share one window and run in order. The second replaces
 * the editor's end of the bridge with a bare `ask` function; the third sends its requests through
 * that function, and the last relies on the replaced end no longer answering the parent.
 */
import { readFile, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { node } from '@tests/builders/canvas';
import type { Frame } from 'playwright';
import { expect, test } from 'vitest';
import { closeCut, cutFrame, cutPanel, cutWorkbench, openCut } from './cutSteps';
import { newFilm, newPicture } from './mediaFiles';
import { button, drag, openProjectWith, patience, readDocument, screenshot, switchTheme } from './steps';
import { openStudio } from './studio';

const studio = await openStudio();
const { page } = studio;
const hello = { kind: 'lumaro:hello', protocolVersion: 1 };
const [picture, film] = await Promise.all([newPicture(studio, '海边'), newFilm(studio, '浪')]);

const timelineHeight = async (editor: Frame) =>
  (await cutPanel(editor, '时间线面板').boundingBox())?.height ?? 0;

/** Takes the page's place on the bridge, as a reload does, and leaves a function `ask` in its window. */
function takeOverBridge(editor: Frame) {
  // The listener is in place before the greeting goes out, so the welcome can't be missed. The
  // welcome carries the port through which requests then travel.
  return editor.evaluate(async greeting => {
    const welcome = new Promise<MessageEvent>(resolve =>
      addEventListener('message', resolve, { once: true }),
    );
    parent.postMessage(greeting, '*');
    const port = (await welcome).ports[0] as MessagePort;
    const ask = (method: string, params: object) =>
      new Promise(resolve => {
        // Each call replaces the handler and uses the same id, so calls must be awaited one at a
        // time. An error resolves like a result, which lets a test inspect it.
        port.onmessage = ({ data }) => data.kind === 'res' && resolve(data.result ?? data.error);
        port.postMessage({ kind: 'req', id: 1, method, params });
      });
    Object.assign(window, { ask });
  }, hello);
}
// biome-ignore lint/suspicious/noExplicitAny: the answers are what is tested
declare const ask: (method: string, params: object) => Promise<any>;

test('the editor opens over the project, follows the theme, and keeps its layout', async () => {
  await openProjectWith(studio, {
    name: '片头',
    nodes: [
      node('picture', { image: picture.url, name: '海边' }),
      node('film', { video: film.url }, { at: [500, 0] }),
    ],
  });
  let editor = await openCut(studio);
  await screenshot(studio, 'cut-dark');
  await switchTheme(studio, 'light');
  await editor.locator('html.theme-light:not(.dark)').waitFor({ state: 'attached' });
  await screenshot(studio, 'cut-light');

  const before = await timelineHeight(editor);
  const { x = 0, y = 0 } =
    (await editor.getByRole('separator', { name: '调整时间线高度' }).boundingBox()) ?? {};
  // Pulling the separator down by 100 px makes the timeline below it 100 px lower. The later
  // comparison allows 5 px either way.
  await drag(studio, [x + 300, y + 3], [x + 300, y + 103]);
  await closeCut(studio);
  editor = await openCut(studio);
  expect(await timelineHeight(editor)).toBeCloseTo(before - 100, -1);

  // The reload is put off by a timer so that `evaluate` can return before its page goes away.
  await editor.evaluate(() => void setTimeout(() => location.reload()));
  await page.waitForEvent('framenavigated');
  await cutFrame(studio);
  await closeCut(studio);
});

test('another frame gets no port', async () => {
  const editor = await openCut(studio);
  await page.evaluate(() =>
    document.body.append(Object.assign(document.createElement('iframe'), { name: 'other' })),
  );
  const other = (await (await page.locator('iframe[name=other]').elementHandle())?.contentFrame()) as Frame;
  await other.evaluate(greeting => {
    // The frame notes a message of whatever kind, so even a refusal sent to it would fail the
    // test.
    addEventListener('message', () => Object.assign(window, { wasWelcomed: true }));
    parent.postMessage(greeting, '*');
  }, hello);
  // Greetings are answered in turn.
  await takeOverBridge(editor);
  expect(await other.evaluate(() => 'wasWelcomed' in window)).toBe(false);
});

test('media cross the port whole, and a cut reaches canvas and library, but no place on the disk that nobody chose', async () => {
  // This is the frame the test before left open, with `ask` still in its window; a reload would
  // lose it.
  const editor = await cutFrame(studio);
  const thumbnail = expect.stringMatching(/^data:image\/jpeg/);
  expect((await editor.evaluate(() => ask('canvas.listMedia', {}))).items).toMatchObject([
    { nodeId: 'picture', name: '海边', kind: 'image', thumbnail },
    { nodeId: 'film', name: '视频1', kind: 'video', thumbnail },
  ]);

  const devicePath = join(studio.folder, '成片.mp4');
  const padding = 17 * 1024 ** 2;
  const delivered = await editor.evaluate(
    async ([devicePath, padding]) => {
      const { bytes, mimeType } = await ask('canvas.fetch', { nodeId: 'film' });
      // A box that players skip.
      const free = new Uint8Array(padding);
      // The size field counts the box's own header, so the film grows by exactly `padding` bytes,
      // which the stored file's size is compared with below.
      new DataView(free.buffer).setUint32(0, padding);
      free.set(new TextEncoder().encode('free'), 4);
      const destinations = { canvas: true, devicePath };
      return ask('export.deliver', {
        bytes: new Blob([bytes, free]),
        filename: '片头.mp4',
        mimeType,
        destinations,
      });
    },
    [devicePath, padding] as const,
  );
  // The path was made up here and never came from a save dialog. The device part is refused, while
  // the canvas part of the same request still succeeds.
  expect(delivered).toMatchObject({ canvas: { ok: true }, device: { ok: false } });
  await expect(stat(devicePath)).rejects.toThrow('ENOENT');
  const size = (await readFile(film.path)).length + padding;
  const placed = (await readDocument(studio)).nodes.at(-1)?.data;
  expect(placed?.name).toMatch(/^剪辑成片-片头-\d{4}-\d{6}$/);
  expect(placed?.thumbnail).toBeTruthy();
  expect((await stat(String(placed?.localFilePath))).size).toBe(size);
  expect((await editor.evaluate(() => ask('assets.list', {}))).assets).toMatchObject([
    { kind: 'video', thumbnail },
  ]);
});

test('an editor that does not answer is closed only when the user says so', async () => {
  // The handler left by `ask` reacts to responses alone, so the parent's question gets no reply
  // and the user is offered to close anyway.
  await button(studio, '关闭剪辑工作台').click();
  await button(studio, '仍要关闭').click();
  await expect.poll(() => cutWorkbench(studio).count(), patience).toBe(0);
});
