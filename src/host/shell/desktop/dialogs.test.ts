import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { chooseSaveFile } from './dialogs';

test('a folder that is marked in the dialog gets the file, under a name that is free or was asked about', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'tavrel-save-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  const asked: unknown[] = [];
  const answers = [folder, folder, join(folder, 'b.zip')];
  const dialogs = {
    async chooseSaveFile({ suggestedPath }: { suggestedPath?: string }) {
      asked.push(suggestedPath);
      return answers.shift();
    },
  };
  const choose = () => chooseSaveFile(dialogs, { suggestedPath: '/downloads/a.zip' });
  const inside = join(folder, 'a.zip');
  expect(await choose()).toBe(inside);
  await writeFile(inside, '');
  expect(await choose()).toBe(join(folder, 'b.zip'));
  expect(asked).toEqual(['/downloads/a.zip', '/downloads/a.zip', inside]);
});
