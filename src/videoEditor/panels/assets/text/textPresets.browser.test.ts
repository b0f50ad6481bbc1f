import { seconds } from '@tests/builders/cut';
import { openCut, tracksOf } from '@tests/builders/openCut';
import { expect, test } from 'vitest';
import { buildTextElement } from '../../../model/buildElements';
import { ZERO_TIME } from '../../../model/time';
import { getTextMeasureContext, layoutTextElement } from '../../../text/measureText';
import { resolveTextPreset, TEXT_PRESETS } from './textPresets';

test.each([
  [1920, 1080],
  [1080, 1920],
  [1080, 1080],
  [2560, 1080],
])('every text preset lies within a picture of %i × %i', (width, height) => {
  const outside = TEXT_PRESETS.filter(preset => {
    const raw = resolveTextPreset({ preset, canvasSize: { width, height } });
    const element = buildTextElement({ raw, startTime: ZERO_TIME });
    const ctx = getTextMeasureContext();
    const box = layoutTextElement({ element, canvasHeight: height, localTime: ZERO_TIME, ctx }).visualRect;
    const left = width / 2 + Number(element.params['transform.positionX'] ?? 0) + box.left;
    const top = height / 2 + Number(element.params['transform.positionY'] ?? 0) + box.top;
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
  const add = (presetId: string, startTime: number) => {
    const preset = TEXT_PRESETS.find(each => each.id === presetId);
    if (!preset) throw new Error(presetId);
    const raw = resolveTextPreset({ preset, canvasSize });
    const element = buildTextElement({ raw, startTime: seconds(startTime) });
    editor.timeline.insertElement({ element, placement: { mode: 'auto' } });
    return Number(element.params['transform.positionY']);
  };
  add(id, 0);
  const wanted = add('title', 5 - length);
  const [title] = tracksOf(editor).overlay.flatMap(({ elements }) => elements.slice(-1));
  const by = Math.abs(Number(title?.params['transform.positionY']) - wanted);
  expect(by).toBeLessThanOrEqual(most);
  expect(by > 0).toBe(most > 0);
});
