import { assetHashOf } from '@/common/assetUrl';
import { fnv1a, textMark } from '@/common/fnv1a';
import { readJsonSetting, rememberSetting, settingsKeys, writeJsonSetting } from '@/common/settings';
import { isWebAddress } from '@/common/webAddress';

const sixLetters = (value: number) => value.toString(36).slice(-6).padStart(6, '0');

/** A mark in the name of a medium's file, by which the file is known as the same medium as its former link. */
export const markOf = (address: string) => sixLetters(fnv1a(textMark(address)) >>> 0);

/** Orders and drafts that name a link don't last longer than so many results. */
const mostKnown = 2000;

/** A file that is named by its bytes alone, as all are in the browser edition, can't hold the mark of its link. */
const marksOfFiles = rememberSetting(
  settingsKeys.fileMarks,
  () => new Map(readJsonSetting<[hash: string, mark: string][]>(settingsKeys.fileMarks, Array.isArray, [])),
);

/** The start of a hash tells files apart well enough. */
const fileKey = (address: string) => assetHashOf(address)?.slice(0, 16);

/** Lets `mediumKey` know a result's file by the link that it had before. */
export function rememberLink(link: string, file: string): void {
  const key = fileKey(file);
  if (!key || marksOfFiles().get(key) === markOf(link)) return;
  const others = [...marksOfFiles()].filter(([known]) => known !== key);
  writeJsonSetting(settingsKeys.fileMarks, [...others, [key, markOf(link)]].slice(-mostKnown));
}

/** A key that a result's link and its later file have in common; any other address is its own key. */
export function mediumKey(address: string): string {
  if (isWebAddress(address) || address.startsWith('data:')) return markOf(address);
  const named = /\/\d{13}_[\w-]+_([a-z\d]{6})\.(?:png|jpg|webp|gif|bmp|avif|mp4)$/.exec(address)?.[1];
  const key = fileKey(address);
  return named ?? (key && marksOfFiles().get(key)) ?? address;
}
