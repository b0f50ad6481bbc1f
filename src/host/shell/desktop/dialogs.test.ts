import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { chooseSaveFile } from './dialogs';

test('a saved file has its extension, lies in the folder that was marked, and replaces none unasked', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'tavrel-save-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  const asked: unknown[] = [];
  const answers = [
    folder,
    folder,
    join(folder, 'b.zip'),
    join(folder, '海报.v2'),
    join(folder, 'a'),
    undefined,
  ];
  const dialogs = {
    async chooseSaveFile({ suggestedPath }: { suggestedPath?: string }) {
      asked.push(suggestedPath);
      return answers.shift();
    },
  };
  const filters = [{ name: 'ZIP', extensions: ['zip'] }];
  const choose = () => chooseSaveFile(dialogs, { suggestedPath: '/downloads/a.zip', filters });
  const inside = join(folder, 'a.zip');
  expect(await choose()).toBe(inside);
  await writeFile(inside, '');
  expect(await choose()).toBe(join(folder, 'b.zip'));
  expect(asked).toEqual(['/downloads/a.zip', '/downloads/a.zip', inside]);
  expect(await choose()).toBe(join(folder, '海报.v2.zip'));
  expect(await choose()).toBeUndefined();
  expect(asked.at(-1)).toBe(inside);
});
