import { expect, it } from 'vitest';
import {
  buildImageOverlay,
  encodeImageOverlay,
  normalizeOverlayObject,
  overlayMatchesSource,
  parseImageOverlay,
  scaleOverlayObjects,
} from './imageOverlay';

it('keeps drawings in pixels of the image, whatever size the editor shows', () => {
  const drawn = {
    type: 'path',
    left: 100,
    top: 50,
    scaleX: 1,
    scaleY: 1,
    angle: 12.3456,
    path: [['M', 1.26, 2]],
  };
  const overlay = buildImageOverlay({ objects: [drawn], scale: 0.5, srcW: 800, srcH: 600, now: 7 });
  expect(overlay.objects).toEqual([
    { type: 'path', left: 200, top: 100, scaleX: 2, scaleY: 2, angle: 12.35, path: [['M', 1.3, 2]] },
  ]);
  const stored = encodeImageOverlay(overlay);
  const restored = parseImageOverlay(stored?.json);
  expect(restored).toEqual(overlay);
  expect(overlayMatchesSource(overlay, 800, 600)).toBe(true);
  expect(overlayMatchesSource(overlay, 1600, 1200)).toBe(false);
  expect(scaleOverlayObjects(overlay, 0.5)[0]).toMatchObject({ left: 100, top: 50, scaleX: 1 });
});

it('keeps of a mosaic patch its place, not its pixels', () => {
  const patch = { type: 'image', isImageEditorMosaic: true, left: 10, mosaicBlockSize: 8, src: 'data:…' };
  expect(normalizeOverlayObject(patch, 1)).toEqual({
    type: 'image',
    isImageEditorMosaic: true,
    left: 10,
    mosaicBlockSize: 8,
  });
});

it.each([
  ['', null],
  ['{', null],
  ['null', null],
  ['{"v":2,"srcW":1,"srcH":1,"objects":[{}]}', null],
  ['{"v":1,"srcW":0,"srcH":1,"objects":[{}]}', null],
  ['{"v":1,"srcW":1,"srcH":1,"objects":[]}', null],
  ['{"v":1,"srcW":1,"srcH":1,"objects":[{}]}', { v: 1, t: 0, srcW: 1, srcH: 1, objects: [{}] }],
])('the stored text %j is read safely', (text, expected) => {
  expect(parseImageOverlay(text)).toEqual(expected);
});
