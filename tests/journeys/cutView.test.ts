/*
 * Drives the timeline of the cut editor with real mouse and keyboard input, then checks the stored
 * cut, the scroll position and what is drawn. All tests share one studio and one open editor, so
 * they run in order. The first two work on the cut as it was opened, and several later ones put it
 * back with `fillCut`. The last two take over the clips as they were left, and the zoom test also
 * needs the playhead that the test before it sets to 3 s. Pixel distances are worked out from 50
 * px per second, which holds until the zoom test.
 */
import { audioClip, seconds, spans, textClip, track, videoClip } from '@tests/builders/cut';
import { expect, test } from 'vitest';
import { chooseAssetTab, closeCut, cutPanel, fillCut, openCut, openCutWith, readCut } from './cutSteps';
import { newFilm, newSound } from './mediaFiles';
import { patience, screenshot } from './steps';
import { openStudio } from './studio';

const studio = await openStudio();
const { mouse, keyboard } = studio.page;
const [film, sound] = await Promise.all([newFilm(studio, '浪', { seconds: 4 }), newSound(studio, '旁白')]);
/**
 * The times matter to the tests below. `a` and `b` meet at 3 s, which gives the seam and the
 * snapping edge. `one` ends at 10 s and `two` begins at 11 s, which leaves a gap of one second.
 * `end` stretches the cut to 120 s, about 6000 px at the opening zoom, so there is plenty to
 * scroll.
 */
const cut = {
  overlay: [
    track('late', [textClip('end', { at: 118, length: 2 })]),
    track('titles', [textClip('one', { at: 8, length: 2 }), textClip('two', { at: 11, length: 2 })]),
  ],
  main: [videoClip('a', { length: 3 }), videoClip('b', { at: 3, length: 3, trimStart: seconds(1) })],
  audio: [track('voice', [audioClip('voice', { at: 2, length: 3 })])],
};
/**
 * Reassigned when the last test reopens the cut. The helpers below read the variable at each call,
 * so they follow to the new editor.
 */
let editor = await openCutWith(studio, { media: { film, sound }, ...cut });
const find = (selector: string) => cutPanel(editor, '时间线面板').locator(selector);
const tracks = async () => (await readCut(editor)).tracks;
const block = (id: string) => `[data-element-id="${id}"]`;
const [VIEWPORT, KNOB] = ['[data-timeline-viewport]', '[aria-label="拖动播放头"]'];
const playhead = () => editor.evaluate(() => TavrelCut?.editor.playback.getCurrentTime());
const scrolled = () => find(VIEWPORT).evaluate(({ scrollLeft }) => scrollLeft);
/** Pixels per second at the zoom with which a cut opens. */
const second = 50;

/**
 * Measured anew at each call, because scrolling, zooming and new tracks move things. A box is in
 * page coordinates, so it can be handed to the mouse as it is.
 */
async function boxOf(selector: string) {
  const box = await find(selector).boundingBox();
  if (!box) throw new Error(`${selector} isn't shown`);
  return { ...box, middle: { x: box.x + box.width / 2, y: box.y + box.height / 2 } };
}

/**
 * Drags by a distance, not to a place: `right` counts from the middle of the element, and a
 * negative value pulls to the left.
 */
async function pull(selector: string, right: number) {
  const { x, y } = (await boxOf(selector)).middle;
  await mouse.move(x, y);
  await mouse.down();
  await mouse.move(x + right, y, { steps: 2 });
  await mouse.up();
}

test('the playhead snaps to an edge, and an arrow steps one frame', async () => {
  // The target lies 3 × 50 + 4 = 154 px into the view, which is 3.08 s. Only snapping can turn
  // that into exactly 3 s.
  const besideEdge = (await boxOf(VIEWPORT)).x + 3 * second + 4;
  await pull(KNOB, besideEdge - (await boxOf(KNOB)).middle.x);
  expect(await playhead()).toBe(seconds(3));
  await find('[aria-label="时间线播放头"]').press('ArrowRight');
  expect(await playhead()).toBe(seconds(3 + 1 / 30));
});

test('selected clips move together and are not trimmed into each other', async () => {
  await find(block('one')).click();
  await find(block('two')).click({ modifiers: ['Shift'] });
  // The pull asks for 3 s, but the gap before `two` allows only 1 s. Both selected clips grow by
  // that same second: `one` from 8-10 to 8-11, `two` from 11-13 to 11-14.
  await pull(`${block('one')} [data-side="right"]`, 3 * second);
  expect((await tracks()).overlay.flatMap(spans)).toEqual(['end 118-120', 'one 8-11', 'two 11-14']);
  await pull(block('one'), 2 * second);
  // Sorted, so that the order of tracks and clips after the move doesn't count.
  expect((await tracks()).overlay.flatMap(spans).sort()).toEqual(['end 118-120', 'one 10-13', 'two 13-16']);
});

test('the labels and the menu of a track act on it', async () => {
  await fillCut(editor, cut);
  const press = (id: string, name: string) =>
    find(`div[data-track-id="${id}"]`).getByRole('button', { name }).click();
  for (const name of ['隐藏轨道', '锁定轨道', '上移一层']) await press('titles', name);
  await press('voice', '静音轨道');
  await find('div[data-track-id="late"]').getByText('文字').click({ button: 'right' });
  await screenshot(studio, 'track-menu');
  await editor.getByRole('menuitem', { name: '删除轨道' }).click();
  // `toMatchObject` also compares the length of an array, so the single overlay entry shows that
  // `late` is gone.
  expect(await tracks()).toMatchObject({
    overlay: [{ id: 'titles', hidden: true, locked: true }],
    audio: [{ muted: true }],
  });
  // The next test uses the same editor, so the menu has to be gone first.
  await editor.getByRole('menu').waitFor({ state: 'detached' });
});

test('a transition lands on a seam, an effect on a clip or on a track with room', async () => {
  await fillCut(editor, cut);
  // Plays a drag from an asset panel with made-up events. The place is passed relative to the
  // view, and the view's own position is added again inside the editor's document, since client
  // coordinates count from there and not from the outer page.
  const drop = (card: object, { x, y }: { x: number; y: number }, from: { x: number; y: number }) =>
    find(VIEWPORT).evaluate(
      (viewport, { text, x, y }) => {
        const { left, top } = viewport.getBoundingClientRect();
        const dataTransfer = new DataTransfer();
        const source = TavrelCut?.editor.timeline.dragSource;
        // The drag source has to know the card before the first event, and is released only after
        // the drop.
        source?.begin({ dataTransfer, dragData: JSON.parse(text) });
        const init = { dataTransfer, bubbles: true, clientX: left + x, clientY: top + y };
        for (const type of ['dragenter', 'dragover', 'drop'])
          viewport.dispatchEvent(new DragEvent(type, init));
        source?.end();
      },
      { text: JSON.stringify({ id: 'card', name: 'card', ...card }), x: x - from.x, y: y - from.y },
    );
  const [view, b] = [await boxOf(VIEWPORT), await boxOf(block('b'))];
  // Five pixels right of the seam is still over `b`, yet close enough for the transition to join
  // `a` and `b`.
  await drop({ type: 'transition', transitionType: 'dissolve' }, { x: b.x + 5, y: b.middle.y }, view);
  await drop({ type: 'effect', effectType: 'blur' }, b.middle, view);
  // These places stand for 400 / 50 = 8 s and 450 / 50 = 9 s at the same height. The second effect
  // finds no room beside the first and gets a track of its own, hence two tracks with one element
  // each below.
  for (const x of [400, 450])
    await drop({ type: 'effect', effectType: 'vignette' }, { x: view.x + x, y: view.y + 44 }, view);
  const { main, overlay } = await tracks();
  expect(main).toMatchObject({
    transitions: [{ type: 'dissolve' }],
    elements: [{}, { effects: [{ type: 'blur' }] }],
  });
  expect(overlay.filter(({ type }) => type === 'effect').map(({ elements }) => elements.length)).toEqual([
    1, 1,
  ]);
  // The playhead stands on the seam.
  await mouse.click(b.x, (await boxOf(block('b'))).middle.y);
  // The click went to the left edge of `b`, where clip, playhead and transition meet, and the
  // transition has to be the one that takes it.
  await find('[data-transition-id][aria-pressed="true"]').waitFor();
});

test('a sticker is dragged from its panel, and its block shows its picture', async () => {
  await fillCut(editor, cut);
  await chooseAssetTab(editor, '贴纸');
  const card = cutPanel(editor, '素材面板').locator('[draggable=true]').first();
  await card.dragTo(find(VIEWPORT), { targetPosition: { x: 4 * second, y: 44 } });
  expect((await tracks()).overlay[0]?.elements).toMatchObject([{ type: 'sticker', startTime: seconds(4) }]);
  const picture = find('[data-element-id] img');
  // `naturalWidth` stays 0 until the picture has loaded, so this fails for a broken image too,
  // which an `img` element alone would not show.
  await expect
    .poll(() => picture.evaluate((image: HTMLImageElement) => image.naturalWidth), patience)
    .toBeGreaterThan(0);
  await screenshot(studio, 'timeline-sticker');
});

test('a trimmed edge stays under the pointer while the view scrolls', async () => {
  await fillCut(editor, cut);
  const [view, handle] = [await boxOf(VIEWPORT), await boxOf(`${block('two')} [data-side="right"]`)];
  // Ten pixels inside the right edge, where holding the pointer still keeps the view scrolling.
  const x = view.x + view.width - 10;
  await mouse.move(handle.middle.x, handle.middle.y);
  await mouse.down();
  await mouse.move(x, handle.middle.y, { steps: 2 });
  await expect.poll(scrolled, patience).toBeGreaterThan(200);
  await mouse.up();
  const two = await boxOf(block('two'));
  // Both values are places on the page. If the edge had kept its time from before the scroll, it
  // would be over 200 px away from the pointer.
  expect(Math.abs(two.x + two.width - x)).toBeLessThan(10);
});

test('a moved clip stays in the hand while the edge and the wheel scroll the view', async () => {
  await fillCut(editor, cut);
  await find(VIEWPORT).evaluate(viewport => viewport.scrollTo(0, 0));
  const [view, { middle }] = [await boxOf(VIEWPORT), await boxOf(block('two'))];
  await mouse.move(middle.x, middle.y);
  await mouse.down();
  await mouse.move(view.x + view.width - 30, middle.y, { steps: 2 });
  await expect.poll(scrolled, patience).toBeGreaterThan(100);
  // Back from the edge, so that it stops scrolling and the wheel alone accounts for the distance
  // measured next.
  await mouse.move(middle.x, middle.y);
  const before = await scrolled();
  await mouse.wheel(300, 0);
  await expect.poll(scrolled, patience).toBeGreaterThan(before + 290);
  await mouse.up();
  expect((await readCut(editor)).canUndo).toBe(true);
  // The pointer is back where it picked up the clip, but the view has moved by some 390 px or
  // more. To stay under it, the clip must have moved by about 390 / 50 = 7.8 s at least.
  expect(Math.abs((await boxOf(block('two'))).middle.x - middle.x)).toBeLessThan(10);
});

test('the view turns a page for a scrub past its edge, and for playback', async () => {
  await find(VIEWPORT).evaluate(viewport => viewport.scrollTo(0, 0));
  const view = await boxOf(VIEWPORT);
  await mouse.move(view.x + 200, view.y + 10);
  await mouse.down();
  await mouse.move(view.x + view.width + 2, view.y + 10);
  await mouse.up();
  const page = await scrolled();
  // A precision of -2 allows a difference of 50 px. A page is about four fifths of the view, which
  // leaves the playhead near the left side with room ahead.
  expect(page).toBeCloseTo(view.width * 0.8, -2);
  await keyboard.press('Space');
  await expect.poll(scrolled, patience).toBeGreaterThan(page + view.width / 2);
  // Stops the playback, which would otherwise carry the playhead on through the next test.
  await keyboard.press('Space');
  await editor.evaluate(time => TavrelCut?.editor.playback.seek({ time }), seconds(3));
});

test('a zoom keeps the playhead in place, and the view survives reopening', async () => {
  await find(VIEWPORT).evaluate(viewport => viewport.scrollTo(0, 0));
  // The view was scrolled far away, so the knob is measured only once it is drawn inside the view
  // again.
  await expect
    .poll(async () => (await boxOf(KNOB)).x - (await boxOf(VIEWPORT)).x, patience)
    .toBeGreaterThan(0);
  const knob = await boxOf(KNOB);
  // The pointer stands 100 px beside the playhead, so a zoom around the pointer would push the
  // knob away and fail the check below.
  await mouse.move(knob.x + 100, knob.y + 45);
  await keyboard.down('Control');
  for (let notch = 0; notch < 5; notch++) await mouse.wheel(0, -100);
  await keyboard.up('Control');
  // `a` lasts 3 s and was 150 px wide. Waiting for the exact final width makes sure that all five
  // notches have been worked off before the knob is measured.
  await expect.poll(async () => (await boxOf(block('a'))).width, patience).toBe(247);
  expect(Math.abs((await boxOf(KNOB)).x - knob.x)).toBeLessThanOrEqual(2);
  const readView = async () => [await scrolled(), await playhead(), (await boxOf(block('a'))).width];
  const before = await readView();
  await closeCut(studio);
  editor = await openCut(studio);
  await expect.poll(readView, patience).toEqual(before);
  await studio.page.setViewportSize({ width: 960, height: 600 });
  await screenshot(studio, 'timeline-small');
});
