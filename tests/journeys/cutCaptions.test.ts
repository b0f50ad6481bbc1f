/*
 * Drives the caption panel of one shared cut editor, first by importing subtitle files, then by
 * having sound recognised, and judges both by the cut's overlay tracks. Setup opens a cut with a
 * voice clip and leaves the caption tab chosen. The tests depend on their order: the first undoes
 * what it added, because the second counts tracks from zero. Requests that reached the recognition
 * service are counted to tell how often it was asked.
 */
import { execFileSync } from 'node:child_process';
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { audioClip, track } from '@tests/builders/cut';
import type { Frame, Route } from 'playwright';
import { beforeAll, expect, test } from 'vitest';
import { cutPanel, cutToast, cutWorkbench, openCutWith, readCut } from './cutSteps';
import { newSound } from './mediaFiles';
import {
  button,
  chooseFiles,
  clearFaults,
  logIn,
  patience,
  sandboxRequests,
  screenshot,
  setFault,
} from './steps';
import { openStudio, type Studio } from './studio';

let studio: Studio;
let editor: Frame;
const panel = () => cutPanel(editor, '素材面板');
const choose = (name: string) => panel().getByRole('button', { name, exact: true }).click();
const captionTracks = async () =>
  (await readCut(editor)).tracks.overlay.map(({ elements }) => elements.map(({ params }) => params?.content));

beforeAll(async () => {
  studio = await openStudio();
  await logIn(studio);
  editor = await openCutWith(studio, {
    media: { sound: await newSound(studio, '旁白') },
    audio: [track('voices', [audioClip('voice')])],
  });
  await choose('字幕');
});

test('subtitles in GB18030, and as ffmpeg writes them, become one track each, in one step', async () => {
  const file = (name: string) => join(studio.folder, name);
  const cue = '1\n00:00:00,000 --> 00:00:02,000\n';
  // Node has no GB18030 encoder, so the text goes in as raw bytes behind the ASCII cue.
  await writeFile(file('old.srt'), Buffer.concat([Buffer.from(cue), Buffer.from('c4e3bac3', 'hex')]));
  await writeFile(file('plain.srt'), `${cue}再见`);
  for (const name of ['made.srt', 'made.ass'])
    execFileSync('ffmpeg', ['-v', 'error', '-i', file('plain.srt'), file(name)]);
  // Each import is awaited before the next to fix the order. A new track goes to the front, so
  // old.srt, imported first, ends up last.
  for (const [at, name] of ['old.srt', 'made.srt', 'made.ass'].entries()) {
    await chooseFiles(panel().getByRole('button', { name: '开始导入' }), file(name));
    await expect.poll(captionTracks).toHaveLength(at + 1);
  }
  expect(await captionTracks()).toEqual([['再见'], ['再见'], ['你好']]);
  await choose('开始使用');
  await expect.poll(async () => (await captionTracks())[0]).toEqual(['请输入字幕']);
  await cutPanel(editor, '属性面板').locator('textarea:focus').waitFor();
  await screenshot(studio, 'captions-imported');
  // The keys stay the editor's after a press on the bar above it.
  await cutWorkbench(studio).getByRole('heading').click();
  // Three imports and one added caption are four steps, so four undos must leave no track.
  for (let step = 0; step < 4; step++) await studio.page.keyboard.press('Control+z');
  await expect.poll(captionTracks).toEqual([]);
});

test('a recognition is paid once, also when its answer is lost or its tab is left; Chinese is wrapped', async () => {
  const path = '/v1/audio/transcriptions';
  await choose('智能识别');
  await setFault(studio, { path, kind: 'drop-after-accept', times: 1 });
  await choose('生成字幕');
  await panel().getByText('不确定是否已扣费').waitFor();
  expect(await sandboxRequests(studio, path)).toHaveLength(1);

  await clearFaults(studio);
  // The request stays open until `continue`, leaving time to switch tabs and try to close the
  // editor. The route is never removed and a promise resolves only once, so a further request from
  // the page would hang: the second track at the end has to come without one.
  const held = new Promise<Route>(resolve => studio.page.route(/transcriptions/, resolve));
  await choose('生成字幕');
  await button(studio, '重新提交').click();
  const request = await held;
  await choose('调色');
  await choose('字幕');
  await choose('正在转写…');
  await button(studio, '关闭剪辑工作台').click();
  await cutToast(editor, '正在识别字幕').waitFor();
  await choose('调色');
  await request.continue();
  await expect.poll(captionTracks, patience).toHaveLength(1);
  // One lost and one resubmitted; the press on the running button added none.
  expect(await sandboxRequests(studio, path)).toHaveLength(2);
  // A line of a 1080p picture holds 28 characters of this size.
  const lines = (await captionTracks()).flat().flatMap(text => String(text).split('\n'));
  // The list of two also demands exactly two lines.
  expect(lines.map(line => line.length <= 28)).toEqual([true, true]);
  await choose('字幕');
  await screenshot(studio, 'captions-recognised');
  await panel().getByText('识别会另加一条字幕轨').waitFor();
  await choose('生成字幕');
  await expect.poll(captionTracks, patience).toHaveLength(2);
});
