/*
 * Tries the editor's tools on a small cut: keyframes, easing curves, bookmarks, reversing,
 * choosing another source range and key bindings. Before each test `fillCut` restores the tracks
 * and clears the history, while media and the editor itself stay. Input goes through the page's
 * mouse and keyboard or the editor's buttons, and results are mostly read from the editor's state,
 * with times turned into seconds. The helpers look up `editor` when called, because the last test
 * replaces it.
 */
import { channel, seconds, spans, textClip, track, videoClip } from '@tests/builders/cut';
import type { Locator } from 'playwright';
import { beforeEach, expect, test } from 'vitest';
import type { VideoElement } from '@/videoEditor/model/elements';
import type { ScalarChannel } from '@/videoEditor/model/keyframes';
import { closeCut, cutPanel, cutToast, fillCut, openCut, openCutWith, readCut } from './cutSteps';
import { newFilm } from './mediaFiles';
import { patience, placeOn, screenshot, switchTheme } from './steps';
import { openStudio } from './studio';

const studio = await openStudio();
const { mouse, keyboard } = studio.page;
const film = await newFilm(studio, '浪', { seconds: 4 });
/**
 * Pairs of seconds and value. Both channels have a key at 1 s, which share one mark on the clip;
 * the others are at 3 s and 5 s.
 */
const animations = { opacity: channel([1, 0], [3, 1]), 'transform.positionX': channel([1, -200], [5, 200]) };
/**
 * The three parts of `a` add up to the film's 4 s: 1 s cut off, 2 s shown, 1 s cut off.
 */
const cut = {
  overlay: [track('titles', [textClip('title', { length: 8, animations })])],
  main: [videoClip('a', { length: 2, trimStart: seconds(1), trimEnd: seconds(1) })],
};
let editor = await openCutWith(studio, { media: { film }, ...cut });
beforeEach(() => fillCut(editor, cut));

/** Pixels per second at the zoom with which a cut opens. */
const second = 50;
const button = (name: string) => editor.getByRole('button', { name, exact: true });
const block = (id: string) => editor.locator(`[data-element-id="${id}"] > [role=button]`);
const clip = async () => (await readCut(editor)).tracks.main.elements[0] as VideoElement;

const playhead = async () =>
  Number(await editor.evaluate(() => TavrelCut?.editor.playback.getCurrentTime())) / seconds(1);

/**
 * A channel that is missing, or gone with its last key, reads as an empty list.
 */
async function keys(path: string) {
  const { tracks } = await readCut(editor);
  return (tracks.overlay[0]?.elements[0]?.animations?.[path] as ScalarChannel | undefined)?.keys ?? [];
}
const keyTimes = async (path: string) => (await keys(path)).map(({ time }) => time / seconds(1));

/** By position: the playhead may lie over it. */
async function pointAt(target: Locator) {
  const [x, y] = await placeOn(target);
  await mouse.move(x, y);
  return { x, y };
}

/**
 * `beforeRelease` runs with the button still down, which is how a drag gets cancelled midway.
 */
async function drag(target: Locator, right: number, down = 0, beforeRelease?: () => Promise<void>) {
  const { x, y } = await pointAt(target);
  await mouse.down();
  await mouse.move(x + right, y + down, { steps: 3 });
  await beforeRelease?.();
  await mouse.up();
}

const cancel = () => keyboard.press('Escape');

test('keyframes move together or alone, in one step that Escape cancels', async () => {
  // 330 px is 6.6 s, inside the 8 s title but past its last key at 5 s, so the click hits no mark.
  await block('title').click({ position: { x: 330, y: 10 } });
  const mark = editor.locator('[data-keyframe-marks] button').first();
  await mark.click();
  await drag(mark, second, 0, cancel);
  expect((await readCut(editor)).canUndo).toBe(false);
  // 95 px is 1.9 s, which brings the keys to 2.9 s, and they snap to 3 s. Opacity already has a
  // key there, and both remain.
  await drag(mark, 2 * second - 5);
  expect([await keyTimes('opacity'), await keyTimes('transform.positionX')]).toEqual([
    [3, 3],
    [3, 5],
  ]);
  await button('撤销').click();
  expect([await keyTimes('opacity'), (await readCut(editor)).canUndo]).toEqual([[1, 3], false]);

  await block('title').click({ button: 'right', position: { x: 330, y: 10 } });
  await editor.getByRole('menuitem', { name: '展开关键帧' }).click();
  const lanes = editor.locator('[data-keyframe-lanes]');
  // Hovering waits until the lanes have stopped moving, as the drags after it go by position.
  await lanes.hover();
  await drag(lanes, -1.5 * second, 15);
  // Just the opacity key from 3 s was caught by the marquee. 9 s further would be 12 s, but it
  // stops at the title's end, 8 s.
  await drag(lanes.getByRole('button', { pressed: true }), 9 * second);
  expect([await keyTimes('opacity'), await keyTimes('transform.positionX')]).toEqual([
    [1, 8],
    [1, 5],
  ]);
});

test('a keyframe that is set in the properties shows on the clip, where it can be deleted', async () => {
  await editor.getByRole('slider', { name: '时间线标尺' }).click({ position: { x: 4 * second, y: 10 } });
  await block('title').click({ position: { x: 330, y: 10 } });
  await button('字号关键帧').click();
  expect(await keyTimes('fontSize')).toEqual([4]);
  // The marks are now at 1, 3, 4 and 5 s, so index 2 is the new font size key. The playhead stands
  // at 4 s as well, hence the press by position.
  await pointAt(editor.locator('[data-keyframe-marks] button').nth(2));
  await mouse.down();
  await mouse.up();
  await keyboard.press('Delete');
  expect([await keyTimes('fontSize'), await keyTimes('opacity')]).toEqual([[], [1, 3]]);
});

test('a segment is eased by a preset and by its handles', async () => {
  await block('title').click({ position: { x: 330, y: 10 } });
  await pointAt(editor.locator('[data-keyframe-marks] button').first());
  await mouse.down();
  await mouse.up();
  await button('打开曲线图编辑器').click();
  await button('缓入缓出').click();
  const eased = await keys('opacity');
  // The segment lasts 2 s, from 1 s to 3 s, and ease-in-out has its first control point at 0.42 of
  // the way: 0.84 s.
  expect(eased[0]).toMatchObject({ segmentToNext: 'bezier', rightHandle: { dt: seconds(0.84), dv: 0 } });
  const handle = editor.locator('[data-curve-handle="0"]');
  await drag(handle, -20, -60, cancel);
  // Escape closes the curve editor along with cancelling the drag, so it has to be opened again
  // below.
  await handle.waitFor({ state: 'detached' });
  expect(await keys('opacity')).toEqual(eased);
  expect(await editor.evaluate(() => TavrelCut?.editor.timeline.isPreviewActive())).toBe(false);

  await button('打开曲线图编辑器').click();
  await handle.hover();
  await drag(handle, -20, -48);
  expect((await keys('opacity'))[0]?.rightHandle?.dv).toBeCloseTo(0.5, 1);
  await screenshot(studio, 'cut-curve');
  // The curve can be watched while it is open, and no key cuts meanwhile.
  for (const key of ['End', 'j', 'w', 'Space']) await keyboard.press(key);
  await expect.poll(playhead).toBe(8);
  await editor.getByRole('tab', { name: '已保存' }).click();
  await button('保存').click();
  expect(await button('自定义 1').getAttribute('aria-pressed')).toBe('true');
  await cancel();
  // One undo has to lead back to the preset. It would not if one of the keys pressed above had
  // made an edit of its own.
  await button('撤销').click();
  expect(await keys('opacity')).toEqual(eased);
});

test('a bookmark shows its note over the preview, and moves to any frame that is free', async () => {
  const marker = (time: string) => button(`书签位于第 ${time} 秒`);
  for (const at of [6, 2]) {
    await editor.getByRole('slider', { name: '时间线标尺' }).click({ position: { x: at * second, y: 10 } });
    await button('添加书签').click();
  }
  const { x, y } = await pointAt(marker('6.0'));
  await mouse.dblclick(x, y);
  await editor.getByLabel('备注', { exact: true }).pressSequentially('这里换音乐');
  const note = cutPanel(editor, '预览面板').getByText('这里换音乐');
  await note.waitFor();
  // Only 2 s remain between the bookmark at 6 s and the end of the cut at 8 s, so 60 is cut down
  // to 2.
  await editor.getByRole('dialog', { name: '书签' }).getByLabel('时长').fill('60');
  await screenshot(studio, 'cut-bookmark');
  await cancel();
  // Neither the marker nor its fields keep the keys once the popover closes.
  await keyboard.press('Enter');
  expect(await playhead()).toBe(0);
  await note.waitFor({ state: 'detached' });

  // This would end by the bookmark at 6 s, so the marker stays at 2 s, where the next drag finds
  // it and takes it to 4 s.
  await drag(marker('2.0'), 4 * second + 2);
  await drag(marker('2.0'), 2 * second);
  expect(await editor.evaluate(() => TavrelCut?.editor.scenes.getActiveScene().bookmarks)).toEqual([
    { time: seconds(6), note: '这里换音乐', duration: seconds(2) },
    { time: seconds(4) },
  ]);
});

test('a clip is reversed with its sound, and turned back', async () => {
  await block('a').click({ position: { x: 25, y: 30 } });
  const before = await clip();
  await button('倒放').click();
  // The button changes its name once the reversed file is in place, which can take a while.
  await button('取消倒放').waitFor(patience);
  const { mediaId, duration } = await clip();
  expect(duration).toBe(seconds(2));
  // The clip now plays a new asset of about 2 s, the length of the part in use and not of the
  // whole film.
  expect((await readCut(editor)).assets.find(({ id }) => id === mediaId)).toMatchObject({
    name: '浪.mp4（倒放）.mp4',
    ephemeral: true,
    hasAudio: true,
    duration: expect.closeTo(2, 1),
  });
  await button('取消倒放').click();
  // Source and trims are back exactly as they were; `take` is all that is added.
  expect(await clip()).toEqual({ ...before, take: 'a' });
});

test('a clip takes another range of its source, and keeps its place', async () => {
  await switchTheme(studio, 'light');
  await block('a').click({ position: { x: 25, y: 30 } });
  await button('重选片段').click();
  await button('播放这一段').click();
  await drag(editor.locator('[data-source-strip]'), -280);
  await editor.getByText('出点 00:00:02:00').waitFor();
  await screenshot(studio, 'cut-source-range');
  await button('替换片段').click();
  const { trimStart, trimEnd, sourceDuration, startTime, duration } = await clip();
  expect([trimStart, startTime, duration]).toEqual([0, 0, seconds(2)]);
  // With nothing cut off at the start, the 2 s shown and the rest after them must make up the
  // whole source, to the tick.
  expect(trimEnd + duration).toBe(sourceDuration);
});

test('a key is rebound unless it is taken, and still works after reopening', async () => {
  await button('快捷键').click();
  const split = editor.getByRole('listitem', { name: '在播放头处分割片段' }).getByRole('button');
  await split.click();
  // While a binding is being recorded, Escape counts as the key to bind. It is refused because it
  // is taken, so recording has to be started again.
  await cancel();
  await cutToast(editor, '按键「escape」已绑定给「取消当前操作」').waitFor();
  await split.click();
  await screenshot(studio, 'cut-shortcuts');
  await keyboard.press('Shift+B');
  await cancel();
  await closeCut(studio);

  // Reopening gives a new frame, and the helpers need it in `editor`.
  editor = await openCut(studio);
  await editor.getByRole('slider', { name: '时间线标尺' }).click({ position: { x: second, y: 10 } });
  // The old key must do nothing any more. The history is empty after reopening, so any split would
  // show in `canUndo`.
  await keyboard.press('s');
  expect((await readCut(editor)).canUndo).toBe(false);
  await keyboard.press('Shift+B');
  expect(spans((await readCut(editor)).tracks.main)).toEqual(['a 0-1', expect.stringMatching(/ 1-2$/)]);

  await button('快捷键').click();
  const splitKeys = () =>
    editor.getByRole('listitem', { name: '在播放头处分割片段' }).locator('kbd').allTextContents();
  await button('传统剪辑').click();
  // Two bindings one after the other, Ctrl+B and Ctrl+K, since each key has its own `kbd`.
  expect(await splitKeys()).toEqual(['Ctrl', 'b', 'Ctrl', 'k']);
  await button('恢复默认').click();
  expect(await splitKeys()).toEqual(['s']);
});
