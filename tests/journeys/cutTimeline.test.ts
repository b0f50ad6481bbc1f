/*
 * Drives the timeline with real mouse and keyboard input and checks the tracks that result, rather
 * than what is drawn. Each test fills the same open editor anew through `fillCut`, which also
 * empties the history, so a single undo must lead back to the start. Distances are given in
 * seconds times `second`, which holds only while the zoom is left alone.
 */
import { audioClip, seconds, spans, textClip, track, videoClip } from '@tests/builders/cut';
import { expect, test } from 'vitest';
import { chooseAssetTab, cutPanel, fillCut, openCutWith, readCut } from './cutSteps';
import { newFilm, newPicture, newSound } from './mediaFiles';
import { patience, screenshot, switchTheme } from './steps';
import { openStudio } from './studio';

const studio = await openStudio();
const { mouse, keyboard } = studio.page;
const [film, sound] = await Promise.all([newFilm(studio, '浪', { seconds: 4 }), newSound(studio, '旁白')]);
/**
 * The film has 4 s, so `b`, which starts 1 s into it and lasts 3 s, ends with its source and has 1
 * s to spare on the left.
 */
const cut = {
  overlay: [
    track('locked', [textClip('fixed', { at: 1, length: 2 })], { locked: true }),
    track('titles', [textClip('title', { at: 13, length: 2 })]),
  ],
  main: [videoClip('a', { length: 4 }), videoClip('b', { at: 4, length: 3, trimStart: seconds(1) })],
  audio: [track('voice', [audioClip('voice', { at: 2, length: 3, params: { volume: 0, muted: true } })])],
};
const editor = await openCutWith(studio, { media: { film, sound }, ...cut });
const panel = cutPanel(editor, '时间线面板');
const tracks = async () => (await readCut(editor)).tracks;
const block = (id: string) => `[data-element-id="${id}"]`;
/** Pixels per second at the zoom with which a cut opens. */
const second = 50;

/**
 * Measured anew on each call, since blocks move with every edit.
 */
async function middleOf(selector: string) {
  const box = await panel.locator(selector).boundingBox();
  if (!box) throw new Error(`${selector} isn't shown`);
  return { x: box.x + box.width / 2, y: box.y + box.height / 2 };
}

/**
 * Leaves the button pressed, so that the caller can cancel, take a screenshot or release. The
 * steps in between give the editor several moves to follow, as in a real drag.
 */
async function pull({ x, y }: { x: number; y: number }, right: number, down = 0) {
  await mouse.move(x, y);
  await mouse.down();
  await mouse.move(x + right, y + down, { steps: 3 });
}

/**
 * Needs a history that was empty before the edit: after one undo the old tracks must be back and
 * nothing more may be left to undo.
 */
async function expectOneStep(before: unknown) {
  await keyboard.press('Control+z');
  expect(await readCut(editor)).toMatchObject({ tracks: before, canUndo: false });
}

type Tracks = Awaited<ReturnType<typeof tracks>>;
const main = (now: Tracks) => spans(now.main);
const overlays = (now: Tracks) => now.overlay.map(spans);
const voice = (now: Tracks) => now.audio[0]?.elements[0];
const voiceTracks = (now: Tracks) => now.audio.map(spans);

// Columns: name, what is grabbed, pixels right and down, what is read, what is expected. `title`
// starts at 13 s and goes 295 px, or 5.9 s, to the left; that makes 7.1 s, and the end of `b` at 7
// s draws it in. `b` pulled 3.5 s left lands before `a`, which moves on to 3-7. Its left handle is
// pulled 3 s but gains only the 1 s its source has left, so it becomes 4-8. On the volume line, 40
// px down still changes the volume, while 50 px takes the clip off with its volume at 0.
test.each([
  ['a move snaps to an edge', block('title'), -6 * second + 5, 0, overlays, [['fixed 1-3'], ['title 7-9']]],
  [
    'a locked track is no target',
    block('title'),
    -2 * second,
    -38,
    overlays,
    [['title 11-13'], ['fixed 1-3']],
  ],
  ['the magnet reorders', block('b'), -3.5 * second, 0, main, ['b 0-3', 'a 3-7']],
  [
    'a trim closes its gap',
    `${block('a')} [aria-label="右侧调整手柄"]`,
    -1.5 * second,
    0,
    main,
    ['a 0-2.5', 'b 2.5-5.5'],
  ],
  [
    'a trim stops at the source',
    `${block('b')} [aria-label="左侧调整手柄"]`,
    -3 * second,
    0,
    main,
    ['a 0-4', 'b 4-8'],
  ],
  ['sound moves', block('voice'), 4 * second, 0, voiceTracks, [['voice 6-9']]],
  [
    'the volume line keeps the other params',
    '[title="拖动以调整片段音量"]',
    0,
    40,
    voice,
    { params: { volume: -60, muted: true } },
  ],
  [
    'a sound that is taken off by its volume line moves, and stays as loud',
    '[title="拖动以调整片段音量"]',
    0,
    50,
    (now: Tracks) => now.audio.flatMap(({ elements }) => elements)[0],
    { params: { volume: 0 } },
  ],
  ['a fade follows its handle', '[title="拖动以调整淡入时长"]', second, 0, voice, { fadeIn: seconds(1) }],
])('%s, in one step that Escape cancels', async (_name, selector, right, down, read, expected) => {
  await fillCut(editor, cut);
  const before = await tracks();
  const from = await middleOf(selector);
  await pull(from, right, down);
  // Escape comes while the button is still down, so the release after it must not carry out the
  // move either.
  await keyboard.press('Escape');
  await mouse.up();
  expect(await readCut(editor)).toMatchObject({ tracks: before, canUndo: false });
  // The same starting point serves again because the cancelled drag put everything back.
  await pull(from, right, down);
  await mouse.up();
  expect(read(await tracks())).toMatchObject(expected);
  await expectOneStep(before);
});

test('captions that are selected together are pushed on together, and stay on their track', async () => {
  // They lie end to end at 1-3, 3-5 and 5-7. Moved by 1 s, each overlaps the old place of the
  // next, which must not count as taken.
  const captions = ['one', 'two', 'three'].map((id, index) => textClip(id, { at: 1 + 2 * index, length: 2 }));
  await fillCut(editor, { ...cut, overlay: [track('captions', captions)] });
  const before = await tracks();
  for (const { id } of captions) await panel.locator(block(id)).click({ modifiers: ['Control'] });
  await pull(await middleOf(block('two')), second);
  await mouse.up();
  expect(overlays(await tracks())).toEqual([['one 2-4', 'two 4-6', 'three 6-8']]);
  await expectOneStep(before);
});

test('the last of several shots takes them all to the start', async () => {
  await fillCut(editor, { main: ['a', 'b', 'c'].map((id, at) => videoClip(id, { at: 2 * at, length: 2 })) });
  for (const id of ['b', 'c']) await panel.locator(block(id)).click({ modifiers: ['Control'] });
  // `c` would start at -1 s and `b` at -3 s. Both are held at the start in their old order, and
  // `a` follows them.
  await pull(await middleOf(block('c')), -5 * second);
  await mouse.up();
  expect(main(await tracks())).toEqual(['b 0-2', 'c 2-4', 'a 4-6']);
});

test('Ctrl and a click on its volume line take a sound into the selection, which a click beside it keeps', async () => {
  const volumeLine = '[title="拖动以调整片段音量"]';
  await fillCut(editor, cut);
  await panel.locator(block('a')).click();
  await panel.locator(volumeLine).click({ modifiers: ['Control'] });
  const countSelected = () => panel.locator('[data-element-id] > [aria-pressed="true"]').count();
  await expect.poll(countSelected).toBe(2);
  const { x, y } = await middleOf(volumeLine);
  await keyboard.down('Control');
  // `mouse.click` takes no modifiers, so Control is held by hand around it.
  await mouse.click(x + 2 * second, y);
  await keyboard.up('Control');
  expect(await countSelected()).toBe(2);
});

test('a marquee and a split leave the locked track alone', async () => {
  // Rows that open over the one under the pointer would scroll out of view.
  await mouse.move(0, 0);
  await fillCut(editor, cut);
  const before = await tracks();
  const fixed = await middleOf(block('fixed'));
  // A pull on a locked clip moves nothing; the comparison with `before.overlay` below covers this
  // too.
  await pull(fixed, 100);
  await mouse.up();
  // The middle of `fixed` is at 2 s, so this puts the playhead there, inside both `fixed` and `a`.
  await mouse.click(fixed.x, (await middleOf('[aria-label="时间线标尺"]')).y);
  // The marquee starts on the free stretch at 10 s and goes back to 1.5 s. It crosses `fixed` but
  // doesn't reach `title` at 13 s.
  await pull({ x: fixed.x + 8 * second, y: fixed.y }, -8.5 * second, 90);
  await screenshot(studio, 'timeline-dark');
  await mouse.up();
  expect(await panel.locator('[data-element-id] > [aria-pressed="true"]').count()).toBe(2);
  const a = await middleOf(block('a'));
  // The middle of `a` is at 2 s, where the playhead now stands, so the click goes 30 px beside it.
  await mouse.click(a.x + 30, a.y, { button: 'right' });
  await switchTheme(studio, 'light');
  await editor.getByRole('menuitem', { name: '分割' }).waitFor();
  await screenshot(studio, 'timeline-light');
  await editor.getByRole('menuitem', { name: '分割' }).click();
  const after = await tracks();
  expect(after.main.elements).toHaveLength(3);
  expect(after.overlay).toMatchObject(before.overlay);
  await editor.getByRole('menu').waitFor({ state: 'detached' });
  await expectOneStep(before);
});

test('a card from its panel opens a track, and files from the disk follow one another, wherever they are dropped', async () => {
  await fillCut(editor, cut);
  const before = await tracks();
  await chooseAssetTab(editor, '文字');
  const card = cutPanel(editor, '素材面板').locator('[draggable=true]').first();
  // 200 px from the left edge of the viewport is 4 s, the start that is expected below.
  await card.dragTo(panel.locator('[data-timeline-viewport]'), { targetPosition: { x: 4 * second, y: 44 } });
  expect((await tracks()).overlay[0]?.elements).toMatchObject([{ type: 'text', startTime: seconds(4) }]);
  await expectOneStep(before);

  await fillCut(editor, {});
  const pictures = await Promise.all(['一', '二', '三'].map(name => newPicture(studio, name)));
  const data = { items: [], files: [...pictures, sound].map(({ path }) => path), dragOperationsMask: 1 };
  // Files from the disk can't be dragged with Playwright's mouse, so the browser is sent the drag
  // events itself, in the order a real drag has.
  const browser = await studio.page.context().newCDPSession(studio.page);
  const point = await middleOf('[data-timeline-viewport]');
  for (const type of ['dragEnter', 'dragOver', 'drop'] as const)
    await browser.send('Input.dispatchDragEvent', { type, data, ...point });
  // Files are taken in after the drop has returned. The sound is last in the list, so its track is
  // the sign to wait for.
  await expect.poll(async () => (await tracks()).audio, patience).toHaveLength(1);
  expect(main(await tracks())).toEqual(['一.png 0-5', '二.png 5-10', '三.png 10-15']);
});
