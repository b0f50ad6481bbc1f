/*
 * Drives prompt reversal in the browser: a film or picture on the canvas is turned into a text
 * node that holds the prompt for it. One studio, one page and one login, made while the module
 * loads, serve the tests in turn, so what the sandbox has recorded piles up from test to test. The
 * helpers look up the result node in the document afresh at each call, which lets the tests poll
 * them. Faults set on the sandbox hold a run at a chosen point, and the questions it recorded then
 * show what was asked, and how often.
 */
import { expect, test } from 'vitest';
import { promptReverseViewMode } from '@/canvas/model/promptReverse';
import { isContent } from '@/canvas/model/records';
import { node } from '../builders/canvas';
import { newPicture, newShots } from './mediaFiles';
import {
  button,
  clearFaults,
  goHome,
  logIn,
  nodeOnCanvas,
  openProject,
  openProjectWith,
  patience,
  pressRun,
  readDocument,
  sandboxTasks,
  setFault,
} from './steps';
import { openStudio } from './studio';

const studio = await openStudio();
const { page } = studio;
await logIn(studio);

interface Question {
  kind: string;
  text: string;
  attachments: { kind: string; url: string }[];
}
/**
 * The list covers the whole life of the sandbox, restarts of the studio included, so a test that
 * counts its own questions has to leave out the earlier ones.
 */
const questions = async (kind: string): Promise<Question[]> => {
  const all: Question[] = await (await fetch(`${studio.sandbox.address}/_sandbox/questions`)).json();
  return all.filter(question => question.kind === kind);
};

/**
 * Found by mode and view rather than by id, because the run creates this node itself. It takes the
 * first match, which is enough while a project holds one result.
 */
async function resultNode() {
  const { nodes } = await readDocument(studio);
  return nodes
    .filter(isContent)
    .find(({ data }) => data.mode === 'TEXT' && data.viewModeName === promptReverseViewMode);
}
const resultId = async () => (await resultNode())?.id ?? '';
const resultNow = async () => (await resultNode())?.data;
const statusNow = async () => (await resultNow())?.status;

/**
 * The checkpoint is JSON text stored on the node. Without a node or a checkpoint it reads as '{}'
 * and counts 0, so polling can begin before the run has made anything.
 */
const windowsDone = async () => {
  const saved = JSON.parse(String((await resultNow())?.promptReverseCheckpoint ?? '{}'));
  return Object.keys(saved.windows ?? {}).length;
};

/** One request looks at three shots at most. */
const quickShots = (...colours: string[]) => colours.map((colour): [string, number] => [colour, 1]);

/**
 * Returns as soon as the start button is pressed, so callers wait for the result themselves.
 */
async function reverseFilm(name: string, shots: [colour: string, seconds: number][], speaksAt = 0) {
  const film = await newShots(studio, name, shots, speaksAt);
  await openProjectWith(studio, { name, nodes: [node('film', { mode: 'VIDEO', video: film.url })] });
  await nodeOnCanvas(studio, 'film').click();
  await button(studio, '提示词反推').click();
  await button(studio, '开始反推').click();
}

test('a talking film becomes the prompt that would make it, and goes back into generation', async () => {
  await reverseFilm(
    '三个镜头',
    [
      ['red', 2],
      ['lime', 3],
      ['blue', 2],
    ],
    3,
  );
  await expect.poll(statusNow, { timeout: 90_000 }).toBe('success');
  const { prompt = '' } = (await resultNow()) ?? {};
  expect(prompt.match(/分镜 \d+｜预估 [\d.]+ 秒/g)).toEqual([
    '分镜 01｜预估 2 秒',
    '分镜 02｜预估 3 秒',
    '分镜 03｜预估 2 秒',
  ]);
  // The piece before the first heading is skipped; each later piece runs up to the next heading. A
  // missing shot becomes '' and fails its own assertion below.
  const [, red = '', green = '', blue = ''] = prompt.split(/分镜 \d+/);
  expect(red).toContain('红色');
  // The shots cover 0-2, 2-5 and 5-7 seconds, so speech that begins at 3 belongs to the second
  // one, and the third must say that it has none.
  expect(green).toMatch(/绿色[\s\S]*3(\.\d+)?-[\d.]+秒：对白：“/);
  expect(blue).toMatch(/蓝色[\s\S]*本时段无/);

  await page.getByText('景别与视角').first().click();
  await button(studio, '填入中控台').click();
  await page.getByText('已填入中控台').waitFor();
  await pressRun(studio);
  await expect.poll(async () => (await sandboxTasks(studio)).length, patience).toBe(1);
  const [film] = await sandboxTasks(studio);
  expect(JSON.stringify(film?.body).match(/asset:\/\//g)).toHaveLength(3);
});

test('a killed run goes on where it was, and pays for nothing twice', async () => {
  // Two groups of pictures, one after the other, and beside them the questions about movement and acting.
  await setFault(studio, { kind: 'hang', path: '/v1beta', seconds: 4, times: 4 });
  // Set after the limited fault: four requests are only delayed, and later ones hang without end,
  // which leaves the run unfinished when the host is killed.
  await setFault(studio, { kind: 'hang', path: '/v1beta' });
  // Seven shots at three per request make windows of 3, 3 and 1, hence the "/3" in the error
  // message below.
  await reverseFilm('中断', quickShots('red', 'lime', 'blue', 'yellow', 'black', 'white', 'purple'));
  await expect.poll(windowsDone, { timeout: 60_000 }).toBeGreaterThanOrEqual(2);
  await studio.host.stop('SIGKILL');
  await clearFaults(studio);
  // With requests refused, the restarted run cannot advance, so the number of finished windows
  // holds still while it is read and compared with the message.
  await setFault(studio, { kind: 'refuse', path: '/' });
  await studio.restart();
  await openProject(studio, '中断');
  await expect.poll(statusNow, patience).toBe('error');
  const done = await windowsDone();
  expect((await resultNow())?.errorMessage).toContain(`画面 ${done}/3 组`);
  const paid = (await questions('window')).slice(0, done).map(({ text }) => text);
  await clearFaults(studio);
  await nodeOnCanvas(studio, await resultId()).click({ position: { x: 20, y: 20 } });
  await button(studio, '重试').click();
  // Nobody knows whether the question that was under way is charged.
  await button(studio, '重新提交').click();
  await expect.poll(statusNow, { timeout: 90_000 }).toBe('success');
  const again = (await questions('window')).filter(({ text }) => paid.includes(text));
  // Each paid text must occur once. With two windows done, asking one of them again would give 3
  // instead of 2.
  expect(again).toHaveLength(done);
});

test('a result that is deleted and restored gets its prompts, and nothing is paid twice', async () => {
  // Questions of the test before are still in the list; this count is where the slice below
  // starts.
  const earlier = (await questions('window')).length;
  // The question that is under way goes on, and the next run waits for its answer.
  await setFault(studio, { kind: 'hang', path: '/v1beta', seconds: 4, times: 2 });
  await setFault(studio, { kind: 'hang', path: '/v1beta', seconds: 40 });
  // Four shots make two windows, 3 and 1, so there is still one to do after the first is saved.
  await reverseFilm('删除', quickShots('red', 'lime', 'blue', 'yellow'));
  await expect.poll(windowsDone, { timeout: 60_000 }).toBeGreaterThanOrEqual(1);
  await nodeOnCanvas(studio, await resultId()).click();
  await page.keyboard.press('Delete');
  await expect.poll(resultNow, patience).toBeUndefined();
  // A node that is back within the page's same turn was never missed: its run goes on, and nothing is interrupted.
  await page.evaluate(() => new Promise(resolve => setTimeout(resolve, 60)));
  await clearFaults(studio);
  await page.keyboard.press('Control+z');
  await expect.poll(statusNow, patience).toBe('error');
  expect((await resultNow())?.errorMessage).toContain('点「重试」会从这里继续');
  await button(studio, '重试').click();
  await expect.poll(statusNow, { timeout: 90_000 }).toBe('success');
  expect((await resultNow())?.prompt).toContain('分镜 04');
  const asked = (await questions('window')).slice(earlier).map(({ text }) => text);
  // A set drops repeats, so equal lengths mean that no text was asked twice.
  expect(asked).toHaveLength(new Set(asked).size);

  // The step before made the node: its key frames go with it.
  const nodeCount = async () => (await readDocument(studio)).nodes.length;
  await expect.poll(nodeCount, patience).toBe(5);
  await page.keyboard.press('Control+z');
  await expect.poll(nodeCount, patience).toBe(1);
});

test('a picture is reversed while its project is closed', async () => {
  const picture = await newPicture(studio, '图片');
  await openProjectWith(studio, {
    name: '图片',
    nodes: [node('picture', { mode: 'IMAGE', image: picture.url })],
  });
  // The four seconds leave time to see the run loading and go home before the answer comes.
  await setFault(studio, { kind: 'says', path: '/v1beta', text: '{"prompt":"红色"}', seconds: 4 });
  await nodeOnCanvas(studio, 'picture').click();
  await button(studio, '提示词反推').click();
  await button(studio, '开始反推').click();
  await expect.poll(statusNow, patience).toBe('loading');
  await goHome(studio);
  await openProject(studio, '图片');
  await expect.poll(statusNow, { timeout: 60_000 }).toBe('success');
  expect((await resultNow())?.errorMessage).toBeUndefined();
});
