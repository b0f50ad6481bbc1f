import { expect, test } from 'vitest';
import { useAuthState } from '@/account/authState';
import type { AccountUser } from '@/account/records';
import { settingsKeys, writeSetting } from '@/common/settings';
import { getChatFilesDB } from '@/storage/collections/databases';
import { removeFile, useComposer } from './composerStore';
import { addComposerFiles } from './files';
import { keepComposerFiles } from './keptFiles';

const textFile = (name: string) => new File(['story'], name, { type: 'text/plain' });
const names = (files: readonly File[]) => files.map(({ name }) => name);

test('files that were not sent are there after a restart, until a hand takes them away', async () => {
  const database = await getChatFilesDB();
  // One that the model of this start doesn't take is another's.
  const film = new File(['film'], 'a.mkv', { type: 'video/x-matroska' });
  await database.put('files', { id: '', files: [textFile('a.txt'), film] });
  await keepComposerFiles();
  const waiting = () => useComposer.getState().files;
  await expect.poll(() => names(waiting().map(({ file }) => file))).toEqual(['a.txt', 'a.mkv']);
  const stored = async () => names((await database.get('files', '')).files);
  addComposerFiles([textFile('b.txt')]);
  await expect.poll(stored).toEqual(['a.txt', 'a.mkv', 'b.txt']);
  for (const { id } of waiting()) removeFile(id);
  await expect.poll(stored).toEqual([]);
});

test('each account finds its own files, whoever has used the window before', async () => {
  const database = await getChatFilesDB();
  const stored = async (id: string) => names((await database.get('files', id)).files);
  const shown = () => names(useComposer.getState().files.map(({ file }) => file));
  for (const id of ['1', '2']) await database.put('files', { id, files: [textFile(`${id}.txt`)] });
  function logIn(id: string) {
    writeSetting(settingsKeys.accountId, id);
    useAuthState.setState({ currentUser: id ? ({ apiId: Number(id) } as AccountUser) : undefined });
  }
  // The chat was opened before anybody had logged in, and stays open.
  addComposerFiles([textFile('first.txt')]);
  await expect.poll(() => stored('')).toEqual(['first.txt']);
  for (const id of ['1', '2', '', '2', '1']) {
    logIn(id);
    await expect.poll(shown).toEqual(id === '1' ? ['first.txt', '1.txt'] : ['2.txt']);
  }
  // The second comes while the files of the first are still being read.
  for (const id of ['2', '1', '2', '1']) logIn(id);
  await expect.poll(shown).toEqual(['first.txt', '1.txt']);
  addComposerFiles([textFile('more.txt')]);
  await expect.poll(() => stored('1')).toEqual(['first.txt', '1.txt', 'more.txt']);
  expect([await stored('2'), await database.get('files', '')]).toEqual([['2.txt'], undefined]);
});
