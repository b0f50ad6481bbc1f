/*
 * Looks pictures up through the browser's own storage. The first test builds a new store for every
 * lookup, so a picture found again must have come from the shelf and not from the in-memory map.
 * The second uses the shared store for web pictures with the real thumbnail maker and a mocked
 * `fetch`. Shelves outlive a test, so each test empties its own at the end.
 */
import { enterDesktopWithDisk } from '@tests/builders/desktopDisk';
import { expect, onTestFinished, test, vi } from 'vitest';
import { loadImageElement } from '@/common/loadImageElement';
import { createSmallPictures, smallWebPictures } from './smallPictures';

test('a small picture is kept from start to start, until its file changes', async () => {
  const disk = enterDesktopWithDisk();
  onTestFinished(disk.leave);
  onTestFinished(() => void caches.delete('small-pictures'));
  const shrink = vi.fn(async (picture: Blob) => `data:,${await picture.text()}`);
  const findAfterStart = () => createSmallPictures(shrink).find('asset:///film/cover.png');

  // Nobody looks for a small version of nothing: the address stands for itself.
  expect(await findAfterStart()).toBe('asset:///film/cover.png');
  disk.put('/film/cover.png', 'dawn');
  expect([await findAfterStart(), await findAfterStart()]).toEqual(['data:,dawn', 'data:,dawn']);
  expect(shrink).toHaveBeenCalledTimes(1);
  disk.put('/film/cover.png', 'dusk, later');
  expect(await findAfterStart()).toBe('data:,dusk, later');
});

test('a large portrait from the web is shown small', async () => {
  onTestFinished(() => void smallWebPictures.clear());
  const canvas = new OffscreenCanvas(2000, 1000);
  canvas.getContext('2d')?.fillRect(0, 0, 2000, 1000);
  const portrait = await canvas.convertToBlob();
  const fetched = vi.spyOn(globalThis, 'fetch').mockImplementation(async () => new Response(portrait));
  onTestFinished(() => fetched.mockRestore());
  const address = 'https://media.test/portrait.png';
  // A web address without a known answer gives undefined; only addresses that the store doesn't
  // take stand for themselves.
  expect(smallWebPictures.peek(address)).toBeUndefined();
  const small = await smallWebPictures.find(address);
  const { naturalWidth } = await loadImageElement(small);
  // The longest side goes from 2000 to 720, a scale of 0.36.
  expect(naturalWidth).toBe(720);
  expect(await smallWebPictures.measure()).toBeGreaterThan(0);
});
