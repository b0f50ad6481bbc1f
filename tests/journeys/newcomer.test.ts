/** The road that the studio is for, as a new user takes it: nothing is set up, and no settings are opened. */
import { readdir, readFile } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { expect, test } from 'vitest';
import type { CanvasNodeData } from '@/canvas/model/records';
import {
  exportedEntries,
  goHome,
  logIn,
  newProject,
  nodeOnCanvas,
  patience,
  pressRun,
  readDocument,
  sandboxTasks,
  sendEvent,
  setFault,
} from './steps';
import { openStudio } from './studio';

/**
 * The tests build on one canvas and address its nodes by place: the first makes nodes 0 to 2, the
 * second adds 3 and the third adds 4. None of them can run without those before it.
 */
const studio = await openStudio();
const { page } = studio;
const bar = page.getByRole('region', { name: '中控台' });
const pageLog: string[] = [];
// Listening starts before the login, so that the search for the key at the end covers what the
// page logs from then on.
page.on('console', line => pageLog.push(line.text()));

const nodeAt = async (place: number) =>
  (await readDocument(studio)).nodes[place] as { id: string; data: CanvasNodeData } | undefined;

async function run(words: string) {
  await bar.locator('[contenteditable="true"]').click();
  // Selecting everything first makes the new words replace those of the run before.
  await page.keyboard.press('ControlOrMeta+a');
  await page.keyboard.insertText(words);
  await bar.getByText(/^¥\d/).waitFor();
  await pressRun(studio);
}

/** A plain click would open the picture's own card. */
async function takeAsReference(nodeId: string) {
  // The click on the empty pane clears the selection, so that the picture taken next is the sole
  // reference.
  await page.locator('.react-flow__pane').click({ position: { x: 300, y: 30 } });
  await nodeOnCanvas(studio, nodeId).click({ modifiers: ['ControlOrMeta'] });
}

async function storedResult(place: number, medium: 'image' | 'video') {
  // A node that is not there yet gives undefined, which fails the match and lets the poll go on.
  await expect.poll(async () => (await nodeAt(place))?.data[medium], patience).toMatch(/^asset:/);
  return (await nodeAt(place)) ?? { id: '', data: {} };
}

const regenerate = (sourceNodeId = '') => sendEvent(studio, 'orvex_regenerate', { sourceNodeId });

test('a picture, a second one from it, and a video from that', async () => {
  await logIn(studio);
  await newProject(studio, '第一部');
  await run('雨夜的霓虹街道');
  const first = await storedResult(0, 'image');

  await takeAsReference(first.id);
  await run('改成清晨');
  const second = await storedResult(1, 'image');
  expect(second.data).toMatchObject({ taskType: 'IMG2IMG', refNodeIds: [first.id] });

  await takeAsReference(second.id);
  await bar.locator('[data-menu="mode"]').click();
  await page.getByRole('menuitemradio', { name: '视频' }).click();
  await run('镜头缓缓推进');
  const film = await storedResult(2, 'video');
  expect(film.data.refNodeIds).toEqual([second.id]);
  expect(await sandboxTasks(studio)).toHaveLength(3);
});

test('the first picture is made again as it was, while the console shows a video', async () => {
  await regenerate((await nodeAt(0))?.id);
  await storedResult(3, 'image');
  // The two gaps skip the second picture and the video, which leaves the first task and the
  // fourth.
  const [original, , , again] = await sandboxTasks(studio);
  expect([again?.path, again?.body]).toEqual([original?.path, original?.body]);
});

test('the key stands in no log, node, file or package, though the gateway repeats it in a refusal', async () => {
  const key = (await page.evaluate(() => TavrelDeveloper?.apiConfig().parloApiKey)) ?? '';
  const body = { error: { message: `invalid token ${key}`, header: `Bearer ${key}` } };
  await setFault(studio, { kind: 'status', status: 401, path: '/', except: '/api/', body });
  await regenerate((await nodeAt(3))?.id);
  // The refusal has to reach the node first, for otherwise the search below would prove nothing
  // about its text.
  await expect.poll(async () => (await nodeAt(4))?.data.errorRawMessage, patience).toContain('invalid token');

  const places: Record<string, string> = {
    ...(await exportedEntries(studio)),
    nodes: JSON.stringify(await readDocument(studio)),
  };
  await goHome(studio);
  places.settings = await page.evaluate(() => JSON.stringify(localStorage));
  // The host is stopped before its output and its folder are read, so neither changes during the
  // search.
  await studio.host.stop();
  places.logs = [...pageLog, ...studio.host.output].join('\n');
  for (const entry of await readdir(studio.userData, { recursive: true, withFileTypes: true })) {
    const path = join(entry.parentPath, entry.name);
    // Latin-1 turns each byte into one character, so binary files can be searched like text.
    if (entry.isFile()) places[path] = await readFile(path, 'latin1');
  }
  // The first three characters are left out, so a copy whose beginning was changed or cut is found
  // too.
  const holders = Object.keys(places).filter(place => places[place]?.includes(key.slice(3)));
  // The credentials file has to be among the holders, which also shows that the search can find
  // the key.
  expect(holders.map(place => basename(place))).toEqual(['credentials.json']);
});
