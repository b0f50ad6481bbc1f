/*
 * Takes the thumbnails out of a cut and puts them back, with a map in the place of stored files.
 */
import { expect, test } from 'vitest';
import { encodeCut } from './cutDocument';
import { putBackThumbnails, takeOutThumbnails } from './cutThumbnails';

test("a cut's text names its thumbnails instead of holding them, and they come back", async () => {
  const thumbnailUrl = `data:image/jpeg;base64,${'a'.repeat(50_000)}`;
  // Two media share one picture. The name is a hash of the content, so the map ends up with one
  // entry.
  const media = [{ id: 'a', thumbnailUrl }, { id: 'b', thumbnailUrl }, { id: 'c' }];
  const own = { project: { metadata: {} }, media, stickers: [] };
  const { cut, thumbnails } = await takeOutThumbnails(own);
  expect(encodeCut(cut).length).toBeLessThan(1000);
  expect([...thumbnails.values()]).toEqual([thumbnailUrl]);
  expect(await putBackThumbnails(cut, async name => thumbnails.get(name))).toEqual(own);
  expect((await putBackThumbnails(cut, async () => undefined)).media[0]?.thumbnailUrl).toBeUndefined();
});
