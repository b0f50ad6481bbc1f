/*
 * Orders pictures through the photo tools by four routes: a tool's panel, the retry button, a
 * retouch event and a canvas command. It then compares the nodes in the document with the tasks
 * that reached the sandbox. One studio and one login serve all tests, and so does the sandbox's
 * task list. Tests therefore count from a number taken beforehand or look at the latest task.
 */
import { beforeAll, expect, test } from 'vitest';
import type { CanvasNode } from '@/canvas/model/records';
import { node } from '../builders/canvas';
import { newPicture } from './mediaFiles';
import {
  button,
  drag,
  goHome,
  logIn,
  nodeOnCanvas,
  openProject,
  openProjectWith,
  patience,
  placeOn,
  readDocument,
  sandboxTasks,
  sendEvent,
  setFault,
} from './steps';
import { openStudio } from './studio';

const studio = await openStudio();
const { page } = studio;
const modelId = 'parlo-image-2-lp';

beforeAll(() => logIn(studio));

/** The nodes that came after the photo. */
async function results(): Promise<CanvasNode[]> {
  // This relies on the source node being called `photo`; under another id it would count as a
  // result itself.
  return (await readDocument(studio)).nodes.filter(({ id }) => id !== 'photo');
}

const stored = expect.stringMatching(/^asset:/);

const stage = page.locator('[data-stage="lighting"]');

/** Opens a tool from the photo's toolbar, once its picture is there to work with. */
async function openTool(name: string) {
  await nodeOnCanvas(studio, 'photo').click({ position: { x: 30, y: 60 } });
  await button(studio, name).click();
  await page.getByText('预估价格').waitFor();
}

test('light is dragged onto a photo; its result waits in the project, a file that was paid once', async () => {
  const photo = await newPicture(studio, '人像');
  const name = await openProjectWith(studio, { nodes: [node('photo', { image: photo.url })] });
  // Taken before the order, so that the checks below can demand exactly one task more.
  const paid = (await sandboxTasks(studio)).length;
  await openTool('打光');
  // The drag ends near the stage's left edge, and the button for the left side must follow it.
  await drag(studio, await placeOn(stage), await placeOn(stage, 0.08));
  await expect.poll(() => button(studio, '左侧').getAttribute('aria-pressed')).toBe('true');
  await expect
    .poll(() => page.getByLabel('打光', { exact: true }).getByText(/¥\d/).isVisible(), patience)
    .toBe(true);
  // Where the panel was, the console comes back, and its button orders pictures too.
  await button(studio, '生成').dblclick();
  await expect
    .poll(results)
    .toMatchObject([{ data: { status: 'loading', prompt: expect.stringContaining('画面左侧') } }]);
  expect((await readDocument(studio)).connections).toMatchObject([{ source: 'photo' }]);

  // The project is left while its picture is still being made. The task count must rise by one
  // meanwhile, and be the same after the project is opened again: coming back fetches the result
  // and doesn't order it anew.
  await goHome(studio);
  await expect.poll(async () => (await sandboxTasks(studio)).length, patience).toBe(paid + 1);
  await openProject(studio, name);
  const finished = { status: 'success', image: stored, imageToolRun: { image: stored } };
  await expect.poll(results, patience).toMatchObject([{ data: finished }]);
  expect(await sandboxTasks(studio)).toHaveLength(paid + 1);
});

test('a failed result is ordered again with all its pictures, in its own place', async () => {
  const photo = await newPicture(studio, '表情');
  await openProjectWith(studio, { nodes: [node('photo', { image: photo.url })] });
  await openTool('表情调整');
  await page.getByText('未识别到人脸').waitFor({ timeout: 60_000 });
  await button(studio, '表情库').click();
  await button(studio, '惊讶').click();
  // With `times: 1` the fault is used up by the first order, so the retry on the same path can
  // succeed.
  await setFault(studio, { kind: 'task-fails', path: '/runninghub/v1/image-to-image', times: 1 });
  await button(studio, '生成').click();
  // It stands before its pictures are drawn: the user may leave at once.
  expect(await results()).toHaveLength(1);
  await expect.poll(results, patience).toMatchObject([{ data: { status: 'error' } }]);
  // Must be read before the retry, after which the last task is the repeated one.
  const [failed] = await sandboxTasks(studio).then(tasks => tasks.slice(-1));
  const [{ id = '' } = {}] = await results();
  await nodeOnCanvas(studio, id).getByRole('button', { name: '重试' }).click();
  // The same id in a list of one shows that the retry filled the failed node and added no second.
  await expect.poll(results, patience).toMatchObject([{ id, data: { image: stored } }]);
  const [repeated] = await sandboxTasks(studio).then(tasks => tasks.slice(-1));
  expect(repeated?.body).toEqual(failed?.body);
  expect(JSON.stringify(repeated)).toContain('第 2 张是目标表情的示意图');
});

test('a retouch is a draft until it is inserted, also after a restart', async () => {
  const photo = await newPicture(studio, '窗户');
  const name = await openProjectWith(studio, { nodes: [node('photo', { image: photo.url })] });
  await sendEvent(studio, 'orvex_retouch_request', {
    nodeId: 'photo',
    draftOf: 'photo',
    prompt: '换成木门',
    modelId,
    inputImage: photo.url,
    annotatedImage: photo.url,
    referenceImages: [photo.url],
    retouchInputs: { screenshot: photo.url },
  });
  await expect.poll(results, patience).toMatchObject([{ hidden: true, data: { image: stored } }]);
  const sent = (await sandboxTasks(studio)).at(-1);
  // The input is picture 1, the annotated version picture 2, and the single reference follows as
  // picture 3. The pattern also fixes the order of the two sentences: references first, annotation
  // second.
  expect(JSON.stringify(sent)).toMatch(/第 3 张起的 1 张是参考图.*第 2 张是同一张照片带标注的版本/);

  await goHome(studio);
  await studio.restart();
  await openProject(studio, name);
  const [draft] = await results();
  // After the restart the draft is still hidden, and the screenshot inside its inputs is a stored
  // asset just like its image.
  expect(draft).toMatchObject({
    hidden: true,
    data: { image: stored, retouchInputs: { screenshot: stored } },
  });
  const nodeId = draft?.id ?? '';
  // Inserting makes no new node: the draft itself becomes visible and is connected to its source.
  await sendEvent(studio, 'orvex_retouch_insert_draft', { nodeId, sourceNodeId: 'photo' });
  expect(await results()).toMatchObject([{ hidden: false }]);
  expect((await readDocument(studio)).connections).toMatchObject([{ source: 'photo', target: nodeId }]);
});

test('the agent uses the same tools, with the words of their panels', async () => {
  const photo = await newPicture(studio, '路人');
  // The id differs from the other tests, so `results` doesn't leave this photo out, and the last
  // check has to filter it by hand.
  await openProjectWith(studio, { nodes: [node('node-photo', { image: photo.url })] });
  // Runs a command inside the page. Without the developer interface the answer would be undefined,
  // which fails the match on `ok`.
  const act = (action: string, params: object) =>
    page.evaluate(
      async args =>
        (await TavrelDeveloper?.generation())?.runCanvasCommand({
          type: 'canvas.command',
          v: 1,
          id: 'c',
          name: 'nodeAction',
          args,
        }),
      { id: 'node-photo', action, params: { model: modelId, ...params } },
    );
  expect(await act('relight', { direction: 'left' })).toMatchObject({ ok: true });
  expect(await act('multi_angle', { shot: '特写' })).toMatchObject({ ok: true });
  expect(await act('emotion', { emotion: '大笑' })).toMatchObject({ ok: true });
  const made = (words: string) => ({
    data: { prompt: expect.stringContaining(words), imageToolRun: { image: stored } },
  });
  // The list follows the order of the three commands, and each prompt must hold the panel's
  // wording for its parameter: `left`, for instance, becomes 画面左侧.
  await expect
    .poll(async () => (await results()).filter(({ id }) => id !== 'node-photo'), patience)
    .toMatchObject([made('画面左侧'), made('景别为特写'), made('嘴巴大张')]);
});
