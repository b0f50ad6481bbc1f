import {
  channel,
  effectClip,
  graphicClip,
  imageClip,
  mediaAsset,
  sceneTracks,
  seconds,
  stickerClip,
  track,
  videoClip,
} from '@tests/builders/cut';
import { describe, expect, test } from 'vitest';
import {
  type CropHandle,
  cropPixelRect,
  dragCropRect,
  fitCropRectToAspect,
  fitCropSizeToAspect,
} from './crop';
import { getVisualElementBoundsAtTime } from './elementBounds';
import { snapAxisScale, snapPosition, snapRotation, snapUniformScale } from './snapping';

const canvasSize = { width: 1920, height: 1080 };
const rounded = (record: object) => Object.values(record).map(value => Number(value.toFixed(6)) + 0);

describe('cropping', () => {
  const rect = { x: 0.2, y: 0.2, width: 0.5, height: 0.5 };

  test.each<[CropHandle, number, number, number | null, number[]]>([
    ['move', 0.5, -1, null, [0.5, 0, 0.5, 0.5]],
    ['left', 1, 1, null, [0.65, 0.2, 0.05, 0.5]],
    ['bottom-right', 9, 9, null, [0.2, 0.2, 0.8, 0.8]],
    ['top-right', 0.1, 0, 1, [0.2, 0.1, 0.6, 0.6]],
    ['top-left', -9, 0, 2, [0, 0.35, 0.7, 0.35]],
    ['bottom-left', 0, 9, 0.5, [0.3, 0.2, 0.4, 0.8]],
    ['right', 0.1, 0, 1, [0.2, 0.15, 0.6, 0.6]],
    ['bottom', 0, 9, 2, [0, 0.2, 1, 0.5]],
    ['top', 0, 9, 2, [0.4, 0.65, 0.1, 0.05]],
  ])('%s by %d, %d at aspect %s', (handle, deltaX, deltaY, normalizedAspect, expected) => {
    expect(rounded(dragCropRect({ rect, handle, deltaX, deltaY, normalizedAspect }))).toEqual(expected);
  });

  test('an aspect fits into the old rect, keeps the minimum, and never leaves the source', () => {
    expect(rounded(fitCropRectToAspect({ rect, normalizedAspect: 2 }))).toEqual([0.2, 0.325, 0.5, 0.25]);
    expect(rounded(fitCropSizeToAspect({ width: 0.01, height: 0.01, k: 2 }))).toEqual([0.1, 0.05]);
    expect(rounded(fitCropSizeToAspect({ width: 0.5, height: 0.5, k: 40 }))).toEqual([1, 0.025]);
  });

  test('a sliver at the edge is still one pixel of the source', () => {
    const sliver = { x: 0.9999, y: 0.25, width: 0.0001, height: 0.5 };
    expect(rounded(cropPixelRect({ rect: sliver, sourceWidth: 1920, sourceHeight: 1080 }))).toEqual([
      1919, 270, 1, 540,
    ]);
  });
});

describe('snapping', () => {
  const snapThreshold = { x: 8, y: 8 };

  test.each([
    ['an edge to the edge', 755, 400, {}, 760, [960]],
    ['at exactly the threshold', 752, 400, {}, 760, [960]],
    ['not beyond it', 751, 400, {}, 751, []],
    ['a mirrored element', 755, -400, {}, 760, [960]],
    ['the centre before an equally near edge', 2.5, 10, {}, 0, [0]],
    ['the upright box of a turned element', 885, 100, { rotation: 45 }, 889.289322, [960]],
    ['the box, not the anchor', -8, 400, { anchorOffset: { x: 10, y: 0 } }, -10, [0]],
  ])('%s', (_, x, width, more, expected, lines) => {
    const { snappedPosition, activeLines } = snapPosition({
      proposedPosition: { x, y: 300 },
      elementSize: { width, height: 100 },
      canvasSize,
      snapThreshold,
      ...more,
    });
    expect(rounded(snappedPosition)).toEqual([expected, 300]);
    expect(activeLines).toEqual(lines.map(position => ({ type: 'vertical', position })));
  });

  const box = { position: { x: 0, y: 0 }, baseWidth: 960, baseHeight: 100, canvasSize, snapThreshold };

  test('a uniform scale reports the edges that it put on a target', () => {
    const positions = (input: object) =>
      snapUniformScale({ ...box, proposedScale: 1.99, ...input }).activeLines.map(line => line.position);
    expect(snapUniformScale({ ...box, proposedScale: 1.99 }).snappedScale).toBe(2);
    expect(positions({})).toEqual([-960, 960]);
    expect(positions({ preferredEdges: { right: true, bottom: true } })).toEqual([960]);
    expect(snapUniformScale({ ...box, proposedScale: 0.015 })).toEqual({
      snappedScale: 0.015,
      activeLines: [],
    });
  });

  test('the width of an element on its side snaps to horizontal lines, and a mirror stays', () => {
    const preferredEdges = { bottom: true };
    const { x, y } = snapAxisScale({
      ...box,
      proposedScaleX: -1.12,
      proposedScaleY: 1,
      rotation: 90,
      preferredEdges,
    });
    expect(x).toMatchObject({ snappedScale: -1.125, activeLines: [{ type: 'horizontal', position: 540 }] });
    expect(y).toEqual({ snappedScale: 1, snapDistance: Number.POSITIVE_INFINITY, activeLines: [] });
  });

  test('a rotation is pulled only from nearby', () => {
    const snapped = [-2, 88, 100].map(proposedRotation => snapRotation({ proposedRotation }).snappedRotation);
    expect(snapped).toEqual([0, 90, 100]);
  });
});

test('bounds list what is drawn, from the bottom up, where it is drawn', () => {
  const moving = { 'transform.positionX': channel([0, 0], [4, 400]) };
  const tracks = sceneTracks({
    overlay: [
      track('top', [
        graphicClip('shape', { at: 1, params: { 'transform.scaleX': -0.5, 'transform.rotate': 30 } }),
      ]),
      track('unseen', [imageClip('onHiddenTrack')], { hidden: true }),
      track('stickers', [stickerClip('sticker', { at: 2, intrinsicWidth: 400, intrinsicHeight: 100 })]),
      track('effects', [effectClip('effect')]),
      track('pictures', [imageClip('hidden', { hidden: true })]),
      track('square', [imageClip('square', { mediaId: 'square', at: 1, animations: moving })]),
    ],
    main: [
      videoClip('ended', { length: 2 }),
      videoClip('cropped', { at: 2, crop: { x: 0, y: 0, width: 0.5, height: 1 } }),
    ],
  });
  const mediaAssets = [mediaAsset('square', { type: 'image', width: 500, height: 500 })];
  const found = getVisualElementBoundsAtTime({ tracks, currentTime: seconds(2), canvasSize, mediaAssets });
  expect(found.map(({ elementId, bounds }) => [elementId, ...rounded(bounds)])).toEqual([
    ['cropped', 960, 540, 960, 1080, 0],
    ['square', 1060, 540, 1080, 1080, 0],
    ['sticker', 960, 540, 1920, 480, 0],
    ['shape', 960, 540, -540, 1080, 30],
  ]);
});
