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
