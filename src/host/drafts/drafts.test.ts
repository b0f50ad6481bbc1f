import { mkdir, readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { callHost, openCaller } from '@tests/builders/hostChannels';
import { openHostFiles } from '@tests/builders/hostFiles';
import { expect, test } from 'vitest';
import { registerDraftExportHandlers } from './draftHandlers';

async function openDrafts() {
  const { folder, services } = await openHostFiles();
  const root = join(folder, 'drafts');
  await mkdir(root);
  const { caller, closePage } = openCaller();
  const call = callHost(channels => registerDraftExportHandlers(channels, services), caller);
  async function begin(draftName: string) {
    const { token = '', draftDir = '' } = await call('jianyingBegin', { root, draftName });
    return {
      draftDir,
      put: (relPath: string, text = '', offset = 0) =>
        call('jianyingPutFile', { token, relPath, bytes: Buffer.from(text), piece: { offset } }),
      commit: () => call('jianyingCommit', { token, draftContent: '内容', draftMeta: '{}' }),
      abort: () => call('jianyingAbort', { token }),
    };
  }
  return { root, call, begin, closePage };
}

const refused = (error: string) => ({ success: false, error });

test('a draft is hidden until it is whole, and never takes the place of another', async () => {
  const { root, begin, closePage } = await openDrafts();
  const [first, second] = [await begin('旅行'), await begin('旅行')];
  await first.put('materials/1-a..b.mp4', 'fi');
  await first.put('materials/1-a..b.mp4', 'lm', 2);
  expect((await readdir(root)).filter(name => !name.startsWith('.'))).toEqual([]);

  expect(await first.commit()).toEqual({ success: true, path: join(root, '旅行') });
  const read = (name: string) => readFile(join(first.draftDir, name), 'utf8');
  const names = ['materials/1-a..b.mp4', 'draft_content.json', 'draft_info.json', 'draft_meta_info.json'];
  expect(await Promise.all(names.map(read))).toEqual(['film', '内容', '内容', '{}']);
  expect(await first.put('materials/late')).toEqual(refused('导出会话已失效，请重新导出'));

  expect(await second.commit()).toEqual(refused(`同名草稿已存在：${first.draftDir}`));
  for (const draft of [second, first]) expect(await draft.abort()).toEqual({ success: true });
  expect(await readdir(root)).toEqual(['旅行']);
  expect((await begin('旅行')).draftDir).toBe(join(root, '旅行 (2)'));
  closePage();
  await expect.poll(() => readdir(root)).toEqual(['旅行']);
});

test('no root, name or path leads anywhere else', async () => {
  const { root, call, begin } = await openDrafts();
  for (const given of ['.', join(root, 'gone')])
    expect(await call('jianyingBegin', { root: given })).toEqual(refused(`草稿目录不存在或不可用：${given}`));
  for (const [name, folder] of Object.entries({
    '../a:b': '_a_b',
    '..': '未命名',
    ['长'.repeat(200)]: '长'.repeat(58),
  }))
    expect((await begin(name)).draftDir).toBe(join(root, folder));
  const draft = await begin('a');
  for (const path of ['../x', '/x', 'a//b', 'a/./b', 'a\\..\\..\\x', 'C:x', 'a/.. /x', ''])
    expect(await draft.put(path)).toEqual(refused(`非法的素材路径：${path}`));
});
