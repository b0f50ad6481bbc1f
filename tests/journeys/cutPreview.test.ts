/*
 * Works the preview like a user, with pointer, keys and menus, and checks it against the pixels of
 * its canvas and the stored cut. A generated film carries its frame number in each picture, so a
 * shown frame can be compared with an exported one. One editor serves the tests in order; most of
 * them lay out their own cut first, but canvas size, playhead and chosen tab carry over, which is
 * why several tests put these back at their end.
 */
import { execFileSync } from 'node:child_process';
import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { channel, imageClip, seconds, textClip, track, videoClip } from '@tests/builders/cut';
import { expect, test } from 'vitest';
import { buildDefaultMask, registerMasks } from '@/videoEditor/masks/maskRegistry';
import type { ImageElement } from '@/videoEditor/model/elements';
import type { ElementMask } from '@/videoEditor/model/masks';
import { chooseAssetTab, closeCut, cutPanel, fillCut, openCut, openCutWith, readCut } from './cutSteps';
import { newPicture } from './mediaFiles';
import { drag, patience, placeOn, screenshot, switchTheme } from './steps';
import { openStudio } from './studio';

/**
 * Used in two measures: shares of the picture for `levelsAt`, and window pixels for the mouse.
 * `at` turns shares into pixels.
 */
type Spot = [x: number, y: number];

const studio = await openStudio();
const { mouse, keyboard } = studio.page;
/**
 * The line is cut at spaces, while `rest` is handed over whole, so a path that may contain spaces
 * belongs there.
 */
const ffmpeg = (line: string, ...rest: string[]) =>
  execFileSync('ffmpeg', ['-v', 'error', ...line.split(' '), ...rest]);

// Each frame shows its number in eight stripes, the lowest bit on the left.
const film = { path: join(studio.folder, 'counting.mp4'), url: '' };
/**
 * 128 px make eight stripes of 16 px. Frame 60 is 4 + 8 + 16 + 32, so the third to sixth stripes
 * are white. Four seconds at 30 frames a second give numbers up to 119, which eight bits can hold.
 */
const stripes = "color=s=128x72:r=30:d=4,format=gray,geq=lum='255*mod(floor(N/pow(2,floor(X/16))),2)'";
ffmpeg(`-f lavfi -i ${stripes} -f lavfi -i sine=d=4 -pix_fmt yuv420p`, film.path);
/**
 * Area scaling averages each stripe into one grey byte, so a frame becomes eight bytes. It works
 * for a film and for a single picture.
 */
const stripesOf = (path: string) =>
  ffmpeg('-i', path, ...'-vf scale=8:1:flags=area -pix_fmt gray -f rawvideo -'.split(' '));
/**
 * Encoding shifts black and white a little, so a stripe counts as set above half brightness.
 */
const numberOf = (levels: Iterable<number>) =>
  [...levels].reduce((sum, level, bit) => sum + (level > 127 ? 2 ** bit : 0), 0);

const picture = await newPicture(studio, '海边');
/**
 * The first clip shows the film's frames 60 to 89, the second its frames 0 to 59. The 90 frames of
 * the cut therefore jump from 89 to 0 at one second, where a frame shown too early or too late is
 * easy to tell.
 */
let editor = await openCutWith(studio, {
  media: { film, picture },
  settings: { canvasSize: { width: 640, height: 360 } },
  main: [videoClip('a', { length: 1, trimStart: seconds(2) }), videoClip('b', { at: 1, length: 2 })],
});

/**
 * These are functions because `editor` is replaced when the cut is reopened; a stored locator
 * would still belong to the old frame.
 */
const panel = () => cutPanel(editor, '预览面板');
const control = (name: string) => panel().getByRole('button', { name, exact: true });
const canvas = () => panel().locator('canvas');
const timecode = () => panel().getByTitle('点击编辑时间');
const eventually = <Value>(read: () => Promise<Value>) => expect.poll(read, patience);

/** In shares of the picture's width and height. */
const at = (x: number, y: number) => placeOn(canvas(), x, y);

/** The strongest of red, green and blue. */
const levelsAt = (spots: Spot[]) =>
  canvas().evaluate((source: HTMLCanvasElement, places) => {
    // The picture is copied to a 2D canvas, which can be read whatever kind of context the preview
    // itself draws with. Alpha is left out, as an opaque black pixel would otherwise count as
    // bright.
    const ctx = new OffscreenCanvas(source.width, source.height).getContext('2d');
    ctx?.drawImage(source, 0, 0);
    return places.map(([x, y]) =>
      Math.max(...(ctx?.getImageData(x * source.width, y * source.height, 1, 1).data.slice(0, 3) ?? [])),
    );
  }, spots);
/**
 * Reads the middle of each stripe, at 1/16, 3/16 and so on, away from the blurred borders.
 */
const shownFrame = async () =>
  numberOf(await levelsAt(Array.from({ length: 8 }, (_, bit) => [(bit + 0.5) / 8, 0.5])));

async function typeTime(text: string) {
  await timecode().click();
  await keyboard.type(text);
  await keyboard.press('Enter');
}

/**
 * Leaves the button down, so that a test can look or press keys in mid-drag. The caller has to
 * release it.
 */
async function holdDrag(from: Spot, to: Spot) {
  await mouse.move(...from);
  await mouse.down();
  await mouse.move(...to, { steps: 3 });
}

/** With Shift held, pulls a handle away from the centre or swings it around, and expects it under the pointer. */
async function expectToFollow(name: string, [cx, cy]: Spot) {
  const handle = control(name).last();
  const [x, y] = await placeOn(handle);
  // A handle 100 px from the centre is pulled to 125 px at the same angle. The rotation handle
  // keeps its distance and swings by half a radian, about 29 degrees.
  const [stretch, turn] = name.startsWith('旋转') ? [1, 0.5] : [1.25, 0];
  const [reach, angle] = [stretch * Math.hypot(x - cx, y - cy), Math.atan2(y - cy, x - cx) + turn];
  const [toX, toY] = [cx + reach * Math.cos(angle), cy + reach * Math.sin(angle)];
  await keyboard.down('Shift');
  await holdDrag([x, y], [toX, toY]);
  await mouse.up();
  await keyboard.up('Shift');
  // The handle is located anew at each poll, since it moves with the element. Two pixels of
  // difference are allowed.
  const missedBy = () => placeOn(handle).then(([atX, atY]) => Math.hypot(atX - toX, atY - toY));
  await expect.poll(missedBy, { ...patience, message: name }).toBeLessThan(2);
}

async function chooseInMenu(name: string) {
  await mouse.click(...(await placeOn(panel())), { button: 'right' });
  await editor.getByRole('menuitem', { name }).click();
}

const chooseTab = (name: string) =>
  cutPanel(editor, '属性面板').getByRole('navigation').getByRole('button', { name }).click();

/**
 * Looks at the first element of a track only, which is enough where each overlay track holds one.
 */
const overlay = async (index: number) =>
  (await readCut(editor)).tracks.overlay[index]?.elements[0] as ImageElement;
/**
 * Track 1 holds the picture laid by `layPicture`. The result is undefined as long as the value was
 * never set, which tests use to prove that nothing moved.
 */
const transform = async (key: string) => (await overlay(1)).params[`transform.${key}`];

/**
 * Puts a title on track 0 and a half-size picture on track 1; `given` can override both scales.
 * Positions count from the centre of the 640 by 360 picture, so the title sits at 40, 320. That is
 * 0.06 across and 0.89 down, close to where it is double-clicked later.
 */
function layPicture(given: Partial<ImageElement> = {}) {
  const params = { 'transform.scaleX': 0.5, 'transform.scaleY': 0.5, ...given.params };
  const title = textClip('片名', {
    params: { fontSize: 10, textAlign: 'left', 'transform.positionX': -280, 'transform.positionY': 140 },
  });
  return fillCut(editor, {
    overlay: [track('title', [title]), track('still', [imageClip('still', { ...given, params })])],
  });
}

test('the preview shows the frames of the export, and plays to its end', async () => {
  // The film comes back as a plain list of numbers because `evaluate` can't return a Blob. A
  // failed export gives an empty list, and the frame numbers below then don't match.
  const bytes = await editor.evaluate(async () => {
    const result = await TavrelCut?.editor.renderer.exportProject({
      options: { format: 'mp4', quality: 'high', includeAudio: false },
    });
    return result?.success ? [...new Uint8Array(await result.buffer.arrayBuffer())] : [];
  });
  const path = join(studio.folder, 'export.mp4');
  await writeFile(path, Uint8Array.from(bytes));
  const levels = stripesOf(path);
  const exported = (frame: number) => numberOf(levels.subarray(frame * 8, frame * 8 + 8));
  expect([0, 29, 30, 89].map(exported)).toEqual([60, 89, 0, 59]);

  await eventually(shownFrame).toBe(exported(0));
  await typeTime('00:00:00:28');
  await eventually(shownFrame).toBe(exported(28));
  // These steps cross the cut between the clips in both directions, where the film's number goes
  // from 89 to 0.
  for (const [key, frame] of [
    ['ArrowRight', 29],
    ['ArrowRight', 30],
    ['ArrowRight', 31],
    ['ArrowLeft', 30],
  ] as const) {
    await keyboard.press(key);
    await eventually(shownFrame).toBe(exported(frame));
  }
  await control('上一帧').click();
  await eventually(shownFrame).toBe(exported(29));

  const ruler = editor.getByRole('slider', { name: '时间线标尺' });
  const [left, y] = await placeOn(ruler, 0);
  // Divides the current time by the length of one frame in the same unit, which gives the frame
  // under the playhead.
  const playheadFrame = () =>
    editor.evaluate(
      perFrame => (TavrelCut?.editor.playback.getCurrentTime() ?? 0) / perFrame,
      seconds(1 / 30),
    );
  const scrubbed = new Set<number>();
  await holdDrag([left + 20, y], [left + 30, y]);
  for (const x of [140, 110, 25, 10]) {
    await mouse.move(left + x, y, { steps: 8 });
    // The playhead can stand past the last frame, where the preview keeps showing frame 89. Both
    // numbers are read again at each poll, as the picture may lag behind the pointer.
    await eventually(async () => (await shownFrame()) === exported(Math.min(89, await playheadFrame()))).toBe(
      true,
    );
    scrubbed.add(await shownFrame());
  }
  await mouse.up();
  // A preview frozen during the drag could match at one place, but not show more than two
  // different frames.
  expect(scrubbed.size).toBeGreaterThan(2);
  await typeTime('00:00:00:29');

  await typeTime('soon');
  // Text that isn't a time keeps the field open and marked invalid; Escape brings back the time
  // from before.
  expect(await panel().getByLabel('当前时间').getAttribute('aria-invalid')).toBe('true');
  await keyboard.press('Escape');
  expect(await timecode().textContent()).toBe('00:00:00:29');

  // Left like this, it gives way to the running time.
  await typeTime('later');
  await control('播放').click();
  await eventually(() => timecode().textContent()).toBe('00:00:03:00');
  await eventually(shownFrame).toBe(exported(89));
  // The next test takes its snapshot at time zero.
  await typeTime('00:00:00:00');
});

test('the view zooms and pans, and the guide outlives the session', async () => {
  await control('预览缩放').click();
  await editor.getByRole('menuitemradio', { name: '200%' }).click();
  // 200% of the 640 px picture is 1280 px on the screen.
  await eventually(async () => (await canvas().boundingBox())?.width).toBeCloseTo(1280, 0);
  const [x, y] = await at(0.5, 0.5);
  await mouse.move(x, y);
  await mouse.down({ button: 'middle' });
  await mouse.move(x + 50, y);
  await mouse.up({ button: 'middle' });
  await eventually(async () => (await at(0.5, 0.5))[0]).toBeCloseTo(x + 50, 0);
  // The wheel moves the view against its own direction: after 50 px to the right, a turn of 30
  // leaves 20.
  await mouse.wheel(30, 0);
  await eventually(async () => (await at(0.5, 0.5))[0]).toBeCloseTo(x + 20, 0);
  await keyboard.down('Control');
  await mouse.wheel(0, -500);
  await keyboard.up('Control');
  await eventually(() => control('预览缩放').textContent()).toContain('221%');

  const download = studio.page.waitForEvent('download');
  await chooseInMenu('保存快照');
  expect((await download).suggestedFilename()).toBe('成片-00-00-00-00.png');
  const saved = await (await download).path();
  // The snapshot holds film frame 60, the one at time zero, although the view is zoomed and
  // panned: it is the picture that is saved, not the visible part.
  expect(numberOf(stripesOf(saved))).toBe(60);
  await chooseInMenu('适应屏幕');
  await eventually(() => control('预览缩放').textContent()).toContain('适应');

  await control('预览画质').click();
  await editor.getByRole('menuitemradio', { name: '流畅' }).click();
  await control('输出画面比例').click();
  await editor.getByRole('button', { name: '9:16 竖屏' }).click();
  await eventually(() => canvas().getAttribute('height')).toBe('1920');
  // The stripes are read along the middle row over the full width, so 60 still comes out only if
  // the film spans the tall canvas from side to side.
  await eventually(shownFrame).toBe(60);
  await control('输出画面比例').click();
  await editor.getByRole('button', { name: '自定义', exact: true }).click();
  await editor.getByLabel('画布高度').fill('400');
  await keyboard.press('Enter');
  await eventually(() => canvas().getAttribute('height')).toBe('400');
  await screenshot(studio, 'ratio');
  await keyboard.press('Escape');
  await editor.getByRole('dialog').waitFor({ state: 'detached' });
  // Brings the canvas back to 640 by 360, on which the positions in the tests below are reckoned.
  for (let step = 0; step < 3; step++) await keyboard.press('Control+z');
  await eventually(() => canvas().getAttribute('height')).toBe('360');

  await control('参考线').click();
  await editor.getByRole('button', { name: '网格' }).click();
  await editor.getByLabel('行数').fill('30');
  await screenshot(studio, 'guides');
  await closeCut(studio);
  editor = await openCut(studio);
  await control('参考线').click();
  // The 30 typed before comes back as 24. That the row count is still offered shows that the grid
  // itself was kept, and the next click switches it off again.
  expect(await editor.getByLabel('行数').inputValue()).toBe('24');
  await editor.getByRole('button', { name: '网格' }).click();
  await keyboard.press('Escape');
});

test('moving snaps with guides, is one step, and Escape cancels it', async () => {
  await layPicture();
  // The pointer travels 0.245 of 640 px, or 156.8 px. Snapping has to turn that into exactly 160.
  await holdDrag(await at(0.5, 0.5), await at(0.745, 0.6));
  await panel().locator('[data-guide="vertical"]').waitFor();
  await screenshot(studio, 'move');
  await mouse.up();
  expect(await transform('positionX')).toBeCloseTo(160);
  await keyboard.press('Control+z');
  // One undo empties the history, so the many pointer moves of the drag were stored as a single
  // step.
  expect((await readCut(editor)).canUndo).toBe(false);

  await holdDrag(await at(0.5, 0.5), await at(0.9, 0.5));
  await keyboard.press('Escape');
  // Releasing the button after Escape must not store the cancelled move after all.
  await mouse.up();
  expect((await readCut(editor)).canUndo).toBe(false);
  expect(await panel().locator('[data-guide]').count()).toBe(0);

  await keyboard.press('Control+a');
  await drag(studio, await at(0.5, 0.5), await at(0.745, 0.5));
  // With both elements selected, the title moves by the same snapped 160 px as the picture that
  // was dragged.
  expect((await overlay(0)).params['transform.positionX']).toBeCloseTo(-280 + 160);
  // An undo in the middle of the next drag ends that one.
  await holdDrag(await at(0.75, 0.5), await at(0.6, 0.6));
  await keyboard.press('Control+z');
  await mouse.up();
  // The undo took back the earlier move of both elements, and the interrupted drag added no step
  // of its own.
  expect((await readCut(editor)).canUndo).toBe(false);
  await mouse.click(...(await at(0.5, 0.5)));

  // Locking the track takes the handles away, and dragging the picture then has no effect.
  await editor.evaluate(() => TavrelCut?.editor.timeline.toggleTrackLock({ trackId: 'still' }));
  await control('旋转').waitFor({ state: 'detached' });
  await drag(studio, await at(0.5, 0.5), await at(0.7, 0.5));
  expect(await transform('positionX')).toBeUndefined();
});

test('handles follow the pointer on a keyed, mirrored picture and on a text that lies on its side', async () => {
  const handles = ['缩放右下角', '拉伸左边', '拉伸下边', '旋转'];
  // At one second, halfway between the keys, the horizontal scale is -0.3. The negative sign is
  // what mirrors the picture.
  await layPicture({
    params: { 'transform.scaleY': 0.3, 'transform.rotate': 15 },
    animations: { 'transform.scaleX': channel([0, -0.2], [2, -0.4]) },
  });
  await typeTime('00:00:01:00');
  await mouse.click(...(await at(0.5, 0.5)));
  for (const name of handles) await expectToFollow(name, await at(0.5, 0.5));
  // The corner and the left side each stretch the width by 1.25, so the new middle key is about
  // -0.47. The keys at both ends must stay as they were.
  expect((await overlay(1)).animations?.['transform.scaleX']).toMatchObject({
    keys: [{ value: -0.2 }, { value: expect.closeTo(-0.3 * 1.25 * 1.25, 1) }, { value: -0.4 }],
  });

  const sideways = { fontSize: 10, textAlign: 'left', 'transform.rotate': 90, 'transform.positionY': -60 };
  await fillCut(editor, { overlay: [track('title', [textClip('海的头', { params: sideways })])] });
  await mouse.click(...(await at(0.5, 0.5)));
  // Left-aligned text needn't have its middle at its position, so the centre is taken halfway
  // between two opposite corner handles.
  const [from, to] = [await placeOn(control('缩放左上角')), await placeOn(control('缩放右下角'))];
  for (const name of handles) await expectToFollow(name, [(from[0] + to[0]) / 2, (from[1] + to[1]) / 2]);
});

test('no handle covers the middle of a caption, where it is double-clicked', async () => {
  await fillCut(editor, {
    overlay: [track('line', [textClip('海边的风很大', { params: { fontSize: 3 } })])],
  });
  await mouse.click(...(await at(0.5, 0.5)));
  await control('旋转').waitFor();
  await mouse.dblclick(...(await at(0.5, 0.5)));
  // The result is the typed text alone, so opening the box selects the old text and typing
  // replaces it.
  await panel().getByRole('textbox', { name: '编辑文字' }).pressSequentially('起风了');
  // What is typed is safe before the typing ends.
  expect((await overlay(0)).params.content).toBe('起风了');
  await keyboard.press('Escape');

  // A press on the timeline both ends the typing and does its own work.
  await mouse.dblclick(...(await at(0.5, 0.5)));
  await panel().getByRole('textbox', { name: '编辑文字' }).pressSequentially('雨停了');
  const before = await timecode().textContent();
  // This click comes while the text box is still open. The text is read right after it, without
  // polling, so it has to be stored by then.
  await editor.getByRole('slider', { name: '时间线标尺' }).click({ position: { x: 160, y: 10 } });
  expect((await overlay(0)).params.content).toBe('雨停了');
  await eventually(() => timecode().textContent()).not.toBe(before);
  await typeTime('00:00:00:00');
});

test('in full screen, the handles scale and turn, and a text is retyped', async () => {
  await layPicture();
  const width = (await canvas().boundingBox())?.width ?? 0;
  await control('全屏').click();
  await eventually(async () => (await canvas().boundingBox())?.width).toBeGreaterThan(width * 1.5);
  await mouse.click(...(await at(0.5, 0.5)));
  // The picture's scale is twice the distance of its side from the centre: a corner at 0.8 gives 2
  // × 0.3 = 0.6, and the left side at 0.4 gives 2 × 0.1 = 0.2.
  await drag(studio, await placeOn(control('缩放右下角')), await at(0.8, 0.8));
  expect(await transform('scaleY')).toBeCloseTo(0.6, 1);
  await drag(studio, await placeOn(control('拉伸左边')), await at(0.4, 0.5));
  expect(await transform('scaleX')).toBeCloseTo(0.2, 1);
  // The pointer ends slightly below the horizontal, at about 91 degrees, and snapping makes it
  // exactly 90.
  await drag(studio, await placeOn(control('旋转')), await at(0.8, 0.51));
  expect(await transform('rotate')).toBe(90);

  const box = panel().getByRole('textbox', { name: '编辑文字' });
  await mouse.dblclick(...(await at(0.1, 0.89)));
  // Text that was emptied isn't stored: leaving the box brings the old title back.
  await box.press('Backspace');
  await keyboard.press('Tab');
  expect((await overlay(0)).params.content).toBe('片名');
  await mouse.dblclick(...(await at(0.1, 0.89)));
  // The line break is typed as Enter, which adds a line here and doesn't end the typing.
  await box.pressSequentially('海的尽头\nThe End');
  await box.selectText();
  await screenshot(studio, 'full-screen');
  await control('退出全屏').click();
  await eventually(async () => (await canvas().boundingBox())?.width).toBe(width);
  expect((await overlay(0)).params.content).toBe('海的尽头\nThe End');
  // A whole session of typing is one step, so a single undo restores the old title.
  await keyboard.press('Control+z');
  expect((await overlay(0)).params.content).toBe('片名');

  // Escape, which the browser takes to leave full screen, still cancels a drag.
  await control('全屏').click();
  await eventually(async () => (await canvas().boundingBox())?.width).toBeGreaterThan(width * 1.5);
  await holdDrag(await at(0.5, 0.5), await at(0.3, 0.3));
  // Leaves full screen without a key reaching the editor. The button is still down, and its
  // release must not store the move.
  await editor.evaluate(() => document.exitFullscreen());
  await control('全屏').waitFor();
  await mouse.up();
  expect(await transform('positionX')).toBeUndefined();
});

test('cropping is applied by Enter alone, and other work leaves the stored crop', async () => {
  await layPicture();
  await switchTheme(studio, 'light');
  // Enter later applies the crop, and the check of this time shows that the key did nothing to the
  // playhead.
  await typeTime('00:00:01:00');
  const startCropping = () => editor.getByRole('button', { name: '裁剪画面' }).click();
  await mouse.click(...(await at(0.5, 0.5)));
  await startCropping();
  await drag(studio, await placeOn(control('裁剪左边')), await at(0.5, 0.5));
  await screenshot(studio, 'crop');
  await keyboard.press('Enter');
  const { crop } = await overlay(1);
  expect(crop?.width).toBeCloseTo(0.5, 1);
  expect(await timecode().textContent()).toBe('00:00:01:00');

  await startCropping();
  await control('完成').waitFor();
  // A change made elsewhere to the same element ends the cropping mode without applying it.
  await editor.evaluate(() => {
    TavrelCut?.editor.timeline.previewElements({
      updates: [{ trackId: 'still', elementId: 'still', updates: { name: '海' } }],
    });
    TavrelCut?.editor.timeline.commitPreview();
  });
  await control('完成').waitFor({ state: 'detached' });
  expect((await overlay(1)).crop).toEqual(crop);

  await startCropping();
  const width = (await canvas().boundingBox())?.width ?? 0;
  await control('全屏').click();
  await eventually(async () => (await canvas().boundingBox())?.width).toBeGreaterThan(width * 1.5);
  // Goes back to the whole picture first, since the stored crop is only half as wide.
  await control('重置').click();
  // Trying aspects doesn't shrink the frame.
  for (const aspect of ['9:16', '16:9', '1:1']) await control(aspect).click();
  // The square starts centred at full height. Moving its right side to the middle halves the
  // width, and the kept aspect halves the height too.
  await drag(studio, await placeOn(control('裁剪右边')), await at(0.5, 0.5));
  await control('完成').click();
  await control('退出全屏').click();
  await eventually(async () => (await canvas().boundingBox())?.width).toBe(width);
  const square = (await overlay(1)).crop;
  expect(square?.height).toBeCloseTo(0.5, 1);
  const source = (await readCut(editor)).assets.find(({ id }) => id === 'picture');
  // The crop is stored in shares of the source, so a square has equal sides only in pixels. In a
  // source of 1600 by 900, half the height is 450 px and needs 0.28125 of the width.
  expect(Number(square?.width) * Number(source?.width)).toBeCloseTo(
    Number(square?.height) * Number(source?.height),
  );
});

test('the pen masks a turned and mirrored picture where it is clicked', async () => {
  const pen = {
    path: [],
    closed: false,
    scale: 1,
    centerX: 0,
    centerY: 0,
    rotation: 0,
    feather: 0,
    inverted: false,
  };
  // The mask starts without points. The negative scale and the rotation make the picture's own
  // coordinates differ from those of the screen, so clicks have to be converted to land where they
  // are made.
  await layPicture({
    params: { 'transform.scaleX': -0.7, 'transform.scaleY': 0.9, 'transform.rotate': 15 },
    masks: [
      {
        id: 'pen',
        type: 'freeform',
        params: { ...pen, strokeColor: '#ffffff', strokeWidth: 0, strokeAlign: 'center' },
      },
    ],
  });
  await mouse.click(...(await at(0.5, 0.5)));
  await chooseTab('蒙版');
  await control('旋转').waitFor({ state: 'detached' });
  // The fourth click falls on the first point and closes the triangle.
  for (const [x, y] of [
    [0.3, 0.25],
    [0.48, 0.25],
    [0.39, 0.6],
    [0.3, 0.25],
  ] as const)
    await mouse.click(...(await at(x, y)));
  // The two spots mirror each other about the middle of the canvas, and the triangle covers the
  // left one. A mask stored the wrong way round would light the right one instead. The threshold
  // of 8 lets near-black count as dark.
  const lit = async () =>
    (
      await levelsAt([
        [0.39, 0.33],
        [0.61, 0.33],
      ])
    ).map(level => level > 8);
  await eventually(lit).toEqual([true, false]);

  // A click halfway along the upper edge adds a fourth anchor there, and Delete removes that
  // anchor and not the clip.
  await mouse.click(...(await at(0.39, 0.25)));
  await eventually(() => control('锚点').count()).toBe(4);
  await screenshot(studio, 'mask');
  await keyboard.press('Delete');
  await eventually(() => control('锚点').count()).toBe(3);
  // Pulling the edge where no anchor is left moves the whole mask by 0.22, far enough to uncover
  // the other spot.
  await drag(studio, await at(0.39, 0.25), await at(0.61, 0.25));
  await eventually(lit).toEqual([false, true]);

  // Away from the mask, Delete is for the clip again.
  await control('锚点').first().click();
  // An anchor is still selected when the tab changes, yet Delete now removes the picture, leaving
  // only the title's track.
  await chooseTab('画面');
  await control('旋转').waitFor();
  await keyboard.press('Delete');
  expect((await readCut(editor)).tracks.overlay).toHaveLength(1);
});

test.each([
  ['split', ['羽化蒙版', '旋转蒙版']],
  ['star', ['拉伸蒙版', '羽化蒙版', '旋转蒙版']],
  ['text', ['缩放蒙版', '羽化蒙版', '旋转蒙版']],
] as const)(
  'the handles of a turned %s mask follow the pointer on a mirrored picture',
  async (maskType, names) => {
    // The test runs in its own process, apart from the editor's page, so the masks are registered
    // here too before a default one is built.
    registerMasks();
    const mask = buildDefaultMask({ maskType });
    await layPicture({
      params: { 'transform.scaleX': -0.5, 'transform.rotate': 15 },
      masks: [{ ...mask, params: { ...mask.params, rotation: 120 } } as ElementMask],
    });
    await mouse.click(...(await at(0.5, 0.5)));
    await chooseTab('蒙版');
    for (const name of names) await expectToFollow(name, await at(0.5, 0.5));
    await chooseTab('画面');
  },
);

test('a film plays with sound', async () => {
  // A busy machine takes its time over the first sound, and a short film would have ended.
  const parts = Array.from({ length: 15 }, (_, part) => videoClip(`${part}`, { at: 4 * part, length: 4 }));
  // Fifteen clips of four seconds give a minute of playback from the four-second film.
  await fillCut(editor, { main: parts });
  await control('播放').click();
  await panel().getByRole('img', { name: /dBFS/ }).waitFor(patience);
  await control('暂停').click();
});

test('a pasted file is one step, and an asset plays over the preview until the cut does', async () => {
  await fillCut(editor, {});
  // The bytes travel as base64 because arguments have to be serialisable; the File and the
  // clipboard event are built inside the page.
  await editor.evaluate(
    base64 => {
      const clipboardData = new DataTransfer();
      clipboardData.items.add(
        new File([Uint8Array.from(atob(base64), byte => byte.charCodeAt(0))], '贴图.png', {
          type: 'image/png',
        }),
      );
      dispatchEvent(new ClipboardEvent('paste', { clipboardData }));
    },
    await readFile(picture.path, 'base64'),
  );
  await editor.getByText('贴图.png 上传成功').waitFor();
  // Waits until the pasted picture is drawn: the empty cut is dark at this spot.
  await eventually(async () => (await levelsAt([[0.2, 0.2]]))[0]).toBeGreaterThan(8);

  await cutPanel(editor, '素材面板').getByText('贴图.png').first().click();
  await panel().getByRole('img', { name: '贴图.png' }).waitFor();
  await cutPanel(editor, '素材面板').getByText('counting.mp4').first().click();
  await panel().getByText('正在预览 — counting.mp4').waitFor();
  await studio.page.setViewportSize({ width: 960, height: 600 });
  await screenshot(studio, 'asset');
  // Starting the cut closes the asset preview without a press on its exit button.
  await control('播放').click();
  await control('退出预览').waitFor({ state: 'detached' });

  // One undo takes back the new asset as well as its clip: the film and the first picture remain,
  // and the tracks are empty.
  await keyboard.press('Control+z');
  const { assets, tracks } = await readCut(editor);
  expect([assets.length, tracks.main.elements, tracks.overlay]).toEqual([2, [], []]);
});

test('the tiles of the blurred background show their photo, the stronger the flatter', async () => {
  await chooseAssetTab(editor, '设置');
  await editor.getByRole('button', { name: '背景', exact: true }).click();
  const contrasts = () =>
    cutPanel(editor, '素材面板')
      .locator('canvas')
      .evaluateAll((tiles: HTMLCanvasElement[]) =>
        tiles.map(tile => {
          const pixels = tile.getContext('2d')?.getImageData(0, 0, tile.width, tile.height).data ?? [];
          // Pixels come as four bytes each, so every fourth value is a red one. The spread between
          // the brightest and the darkest red measures how flat a tile is.
          const reds = [...pixels].filter((_, index) => index % 4 === 0);
          return Math.max(...reds) - Math.min(...reds);
        }),
      );
  // The defaults make the check fail while fewer than three tiles exist, and polling goes on until
  // they are drawn.
  await eventually(contrasts).toSatisfy(
    ([light = 0, medium = 0, strong = 0]) => light > medium && medium > strong,
  );
});
