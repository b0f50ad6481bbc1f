/*
 * Checks the text presets in a real editor: that they fit into pictures of several shapes, how far
 * a title gives way to another text, and which times a new title gets. The timing tests go through
 * `addTitles`, which seeks, builds, fits and inserts much as the preset cards do. Expected spans
 * read as name, start and end in seconds.
 */
import { audioClip, imageClip, inRow, seconds, spans, track, videoClip } from '@tests/builders/cut';
import { openCut, tracksOf } from '@tests/builders/openCut';
import { expect, test } from 'vitest';
import { buildTextElement } from '../../../model/buildElements';
import { ZERO_TIME } from '../../../model/time';
import { getTextMeasureContext, layoutTextElement } from '../../../text/measureText';
import { fitAtPlayhead } from '../../../timeline/edits/textAtPlayhead';
import { resolveTextPreset, TEXT_PRESETS, type TextPreset } from './textPresets';

test.each([
  [1920, 1080],
  [1080, 1920],
  [1080, 1080],
  [2560, 1080],
])('every text preset lies within a picture of %i × %i', (width, height) => {
  // Collects the presets that stick out instead of stopping at the first, so a failure names them
  // all.
  const outside = TEXT_PRESETS.filter(preset => {
    const raw = resolveTextPreset({ preset, canvasSize: { width, height } });
    const element = buildTextElement({ raw, startTime: ZERO_TIME });
    const ctx = getTextMeasureContext();
    const box = layoutTextElement({ element, canvasHeight: height, localTime: ZERO_TIME, ctx }).visualRect;
    // Positions count from the centre of the canvas and the box from the text's own position. On a
    // width of 1920, a text at -672 whose box starts at -50 has its left edge at 960 - 672 - 50 =
    // 238.
    const left = width / 2 + Number(element.params['transform.positionX'] ?? 0) + box.left;
    const top = height / 2 + Number(element.params['transform.positionY'] ?? 0) + box.top;
    // The smallest of the four margins; below zero means that at least one edge is outside.
    return Math.min(left, top, width - left - box.width, height - top - box.height) < 0;
  });
  expect(outside.map(({ name }) => name)).toEqual([]);
});

test.each([
  ['caption', 5, 0],
  ['subheading', 5, 30],
  ['title', 1 / 30, 0],
  ['title', 1, 240],
])('a title beside a %s that is there for %d s more is moved by %d pixels at most', (id, length, most) => {
  const canvasSize = { width: 1920, height: 1080 };
  const editor = openCut({ settings: { canvasSize } });
  // Inserts without `fitAtPlayhead`, so the texts overlap in time as the table asks. Returns the
  // height the preset wanted, before the insertion could change it.
  const add = (presetId: string, startTime: number) => {
    const preset = TEXT_PRESETS.find(each => each.id === presetId);
    if (!preset) throw new Error(presetId);
    const raw = resolveTextPreset({ preset, canvasSize });
    const element = buildTextElement({ raw, startTime: seconds(startTime) });
    editor.timeline.insertElement({ element, placement: { mode: 'auto' } });
    return Number(element.params['transform.positionY']);
  };
  add(id, 0);
  // The first text lasts from 0 to 5, so a title that starts at 5 - `length` shares `length`
  // seconds with it. With a length of 1 it starts at 4.
  const wanted = add('title', 5 - length);
  // The last element of each overlay track; the first of these is taken for the title.
  const [title] = tracksOf(editor).overlay.flatMap(({ elements }) => elements.slice(-1));
  const by = Math.abs(Number(title?.params['transform.positionY']) - wanted);
  expect(by).toBeLessThanOrEqual(most);
  // Where a move is expected it must really happen, so a title left on top of the other text fails
  // as well.
  expect(by > 0).toBe(most > 0);
});

/** Puts the playhead at each time and adds a title there. */
function addTitles(editor: ReturnType<typeof openCut>, ...times: number[]) {
  const preset = TEXT_PRESETS.find(({ id }) => id === 'title') as TextPreset;
  const raw = resolveTextPreset({ preset, canvasSize: editor.project.getActive().settings.canvasSize });
  // Each title is fitted with the earlier ones already on the timeline, so the order of the times
  // matters.
  for (const at of times) {
    editor.playback.seek({ time: seconds(at) });
    const built = buildTextElement({ raw, startTime: editor.playback.getCurrentTime() });
    editor.timeline.insertElement({ element: fitAtPlayhead(editor, built), placement: { mode: 'auto' } });
  }
  return tracksOf(editor).overlay;
}

test('titles that are added a few frames beside each cut stand one after the other, on one row and at one height', () => {
  // The cuts lie at 5 and 10. The title at 9.9 belongs to the picture after the cut: it starts at
  // 10, and the playhead is expected to end up there too.
  const editor = openCut({ main: inRow(imageClip, 5, 'a', 'b', 'c') });
  const overlay = addTitles(editor, 0, 5.1, 9.9);
  expect(overlay.map(spans)).toEqual([['标题 0-5', '标题 5.1-10', '标题 10-15']]);
  expect(new Set(overlay[0]?.elements.map(({ params }) => params['transform.positionY'])).size).toBe(1);
  expect(editor.playback.getCurrentTime()).toBe(seconds(10));
});

/**
 * Two pieces of one take with a cut at 2. A title from 0 keeps its 5 seconds across it, whereas a
 * cut between different pictures can end a title.
 */
const take = [
  videoClip('a', { length: 2 }),
  videoClip('b', { at: 2, length: 6, trimStart: seconds(3), take: 'a' }),
];
// A title lasts 5 seconds unless the pictures say otherwise. With cuts at 4 and 8 it ends at 4
// when started at 0, but from 3.7 only 0.3 seconds would be left, so it runs on to 8. Over
// pictures of 1 second it stays for 2.
test.each([
  ['ends with its picture', inRow(imageClip, 4, 'a', 'b'), 0, '标题 0-4'],
  ['just before a cut ends with the next picture', inRow(imageClip, 4, 'a', 'b'), 3.7, '标题 3.7-8'],
  ['keeps its length on a longer picture', inRow(imageClip, 8, 'a', 'b'), 1, '标题 1-6'],
  ['can be read over quick pictures', inRow(imageClip, 1, 'a', 'b', 'c', 'd'), 0, '标题 0-2'],
  ['over a gap ends with it', [imageClip('a', { at: 3, length: 6 })], 0, '标题 0-3'],
  ['stays over the pieces of one take', take, 0, '标题 0-5'],
])('a new title %s', (_, main, at, span) => {
  expect(addTitles(openCut({ main }), at).map(spans)).toEqual([[span]]);
});

// The film ends at 5 although the muted speech runs to 20. In the second cut the hidden picture
// from 5 to 8 still counts: the title at 3 ends where it begins, and the one at 6 ends where it
// does.
test('a new title ends with the film, also under a longer speech that is muted, and over a hidden picture with that', () => {
  const speeches = track('speeches', [audioClip('speech', { length: 20 })], { muted: true });
  const editor = openCut({ main: inRow(imageClip, 5, 'a'), audio: [speeches] });
  expect(addTitles(editor, 3).map(spans)).toEqual([['标题 3-5']]);
  const main = [imageClip('a'), imageClip('b', { at: 5, length: 3, hidden: true })];
  expect(addTitles(openCut({ main }), 3, 6).map(spans)).toEqual([['标题 3-5', '标题 6-8']]);
});
