import { expect, test } from 'vitest';
import { pickNodeCoverSource } from './nodeCover';

test.each([
  [{ images: ['', 'a.png'], panoramaSource: 'p.png' }, 'a.png'],
  [{ images: [], panoramaCover: 'cover.png', comicPages: ['page.png'] }, 'cover.png'],
  [{ panoramaSource: '', wideImageSource: 'wide.png', panoramaCover: 'cover.png' }, 'wide.png'],
  [{ comicPages: [null, 'page.png'] }, 'page.png'],
  [{}, null],
])('%j is shown by %s', (data, cover) => {
  expect(pickNodeCoverSource(data)).toBe(cover);
});
