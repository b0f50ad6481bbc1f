import { videoClip } from '@tests/builders/cut';
import { expect, test } from 'vitest';
import { colorAdjustmentFilter } from './colorAdjustment';
import { coerceParamValue } from './definitions';
import { getElementParamDefinitions } from './elementParams';

const definitions = getElementParamDefinitions(videoClip('a'));

test.each([
  ['color.grayscale', 42.6, 43],
  ['color.grayscale', -5, 0],
  ['color.grayscale', 250, 100],
  ['color.grayscale', Number.NaN, null],
  ['color.grayscale', '42', null],
  ['volume', 0.1 + 0.2, 0.3],
  // Limits and steps are in the unit that the field shows.
  ['opacity', 0.5, 0.5],
  ['opacity', 1.5, 1],
  ['transform.scaleX', -0.33333, -0.333],
  ['transform.scaleX', -0.0001, -0.01],
  ['transform.scaleX', 4000, 4000],
  ['transform.scaleX', Number.POSITIVE_INFINITY, null],
  ['blendMode', 'screen', 'screen'],
  ['blendMode', 'sparkle', null],
  ['muted', 1, null],
])('%s makes %s into %s', (key, value, expected) => {
  const param = definitions.find(param => param.key === key);
  expect(param && coerceParamValue({ param, value })).toBe(expected);
});

test.each([
  [{ 'color.saturation': 8, 'color.contrast': 40 }, 'contrast(1.4) saturate(1.08)'],
  [
    { 'color.brightness': -130, 'color.hue': -20, 'color.grayscale': 50 },
    'brightness(0) hue-rotate(-20deg) grayscale(0.5)',
  ],
  [{ 'color.brightness': 0, 'color.hue': 'red' }, null],
])('the filter of %j', (params, filter) => {
  expect(colorAdjustmentFilter({ params })).toBe(filter);
});
