/*
 * Checks how sticker ids are taken apart and what a search within one category returns, for the
 * flags and for the user's own stickers. The flag list is compared with the files of the installed
 * flag-icons package, so the tests have to run from the directory that holds node_modules. The
 * user's stickers come from a spy on the storage, so nothing is stored beforehand.
 */
import { readdirSync } from 'node:fs';
import { expect, test, vi } from 'vitest';
import { editorStorage } from '../storage/editorStorage';
import type { CustomSticker } from '../storage/records';
import { searchStickersInCategory } from './findStickers';
import { COUNTRIES } from './providers/countries';
import { regionQueryLabel } from './providers/regions';
import { parseStickerId } from './stickerId';

test('an id is split at its first colon, and a malformed one is refused', () => {
  // Spaces around either part are dropped, while a second colon stays in the value.
  expect(parseStickerId(' a : b:c ')).toEqual({ providerId: 'a', providerValue: 'b:c' });
  for (const stickerId of [':a', 'a: ', 'a']) expect(() => parseStickerId(stickerId)).toThrow('格式无效');
  expect(() => parseStickerId(' ')).toThrow('不能为空');
});

test('every flag but the blank one is listed once, under a Chinese name', () => {
  const files = readdirSync('node_modules/flag-icons/flags/4x3').filter(name => name !== 'xx.svg');
  expect(COUNTRIES.map(({ code }) => `${code}.svg`).sort()).toEqual(files.sort());
  expect(COUNTRIES.filter(({ name }) => !/\p{Script=Han}/u.test(name))).toEqual([]);
});

test.each([
  [' Far East ', 'flags:JP', 'flags:TH'],
  ['europe', 'flags:PL', 'flags:EU'],
  ['de', 'flags:DE', 'flags:FR'],
  ['德', 'flags:DE', 'flags:FR'],
])('the flags for "%s" hold %s, but not %s', async (query, found, other) => {
  const ids = (await searchStickersInCategory({ query, category: 'flags' })).items.map(({ id }) => id);
  expect(ids).toContain(found);
  expect(ids).not.toContain(other);
});

test('a search counts what its limit cut off, and a region is named as written', async () => {
  const { items, total, hasMore } = await searchStickersInCategory({ query: '', category: 'flags' });
  // An empty query matches every flag, so the total is the whole list although only 100 items are
  // handed out.
  expect([items.length, total, hasMore]).toEqual([100, COUNTRIES.length, true]);
  expect(['asia', 'far east', 'x'].map(query => regionQueryLabel(query))).toEqual(['Asia', 'East Asia', 'x']);
});

test("a sticker without a name, from somebody else's cut, keeps none of the user's own from the list", async () => {
  const own = { id: 'custom:own', name: '猫', dataUrl: 'data:image/png;base64,AAAA' };
  const stickers = [{ id: 'custom:foreign' }, own] as CustomSticker[];
  vi.spyOn(editorStorage, 'loadCustomStickers').mockResolvedValue({ stickers, lastModified: '' });
  const { items } = await searchStickersInCategory({ query: '', category: 'custom' });
  // For arrays toMatchObject compares the length too, so the nameless sticker has to be missing
  // here, not just the own one present.
  expect(items).toMatchObject([{ id: own.id, name: own.name }]);
});
