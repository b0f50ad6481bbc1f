import { randomUUID } from 'node:crypto';
import { mkdir, rm, writeFile } from 'node:fs/promises';
import { join, sep } from 'node:path';
import { errorMessage } from '@/common/errors';
import { createLog } from '@/common/log';
import { bytesFromPayload } from '../bytesFromPayload';
import type { ChannelRegistry } from '../channels';
import { resultOf } from '../resultOf';
import type { HostServices } from '../services';
import { gatherPiece } from '../storage/filePieces';
import {
  detectDraftRoot,
  freeFolderName,
  isSafeRelativePath,
  isTaken,
  isUsableFolder,
  moveFolder,
} from './draftFolders';

const log = createLog('jianying');

interface DraftExportRun {
  tmpDir: string;
  finalDir: string;
}

const failWith =
  (start: string) =>
  (cause: unknown): never => {
    throw new Error(start + errorMessage(cause), { cause });
  };

/** A draft grows in a hidden folder and gets its name when it is whole, so that Jianying never sees half of one. */
export function registerDraftExportHandlers(
  channels: ChannelRegistry,
  { desktop }: Pick<HostServices, 'desktop'>,
): void {
  const runs = new Map<string, DraftExportRun>();

  function runOf(token: string): DraftExportRun {
    const run = runs.get(token);
    if (!run) throw new Error('导出会话已失效，请重新导出');
    return run;
  }

  async function begin(root: string, draftName: string) {
    const name = await freeFolderName(root, draftName);
    const token = randomUUID();
    const run = { tmpDir: join(root, `.${name}.tmp-${token.slice(0, 8)}`), finalDir: join(root, name) };
    await mkdir(join(run.tmpDir, 'materials'), { recursive: true });
    runs.set(token, run);
    return { token, draftDir: run.finalDir, sep };
  }

  channels.handle('jianyingDetectRoot', detectDraftRoot);
  channels.handleFrom(
    'jianyingPickRoot',
    async (caller, options) =>
      (await desktop.chooseFolder(caller, { title: options?.title || '选择文件夹' })) ?? null,
  );
  channels.handle(
    'jianyingBegin',
    resultOf(async ({ root, draftName }) => {
      if (!(await isUsableFolder(root))) throw new Error(`草稿目录不存在或不可用：${root}`);
      return begin(root, String(draftName ?? '')).catch(failWith('创建草稿目录失败：'));
    }),
  );
  channels.handle(
    'jianyingPutFile',
    resultOf(async ({ token, relPath, bytes: payload, piece = { offset: 0 } }) => {
      const { tmpDir } = runOf(token);
      if (!isSafeRelativePath(relPath)) throw new Error(`非法的素材路径：${relPath}`);
      const bytes = bytesFromPayload(payload);
      if (!bytes) throw new Error('素材字节格式不对');
      await gatherPiece(join(tmpDir, ...relPath.split('/')), bytes, piece).catch(failWith('写入素材失败：'));
    }),
  );
  channels.handle(
    'jianyingCommit',
    resultOf(async ({ token, draftContent, draftMeta }) => {
      const { tmpDir, finalDir } = runOf(token);
      if (typeof draftContent !== 'string' || typeof draftMeta !== 'string')
        throw new Error('草稿内容格式不对');
      const notSaved = failWith('保存草稿失败：');
      const texts = {
        'draft_content.json': draftContent,
        'draft_info.json': draftContent,
        'draft_meta_info.json': draftMeta,
      };
      for (const [name, text] of Object.entries(texts))
        await writeFile(join(tmpDir, name), text).catch(notSaved);
      if (await isTaken(finalDir)) throw new Error(`同名草稿已存在：${finalDir}`);
      await moveFolder(tmpDir, finalDir).catch(notSaved);
      runs.delete(token);
      return { path: finalDir };
    }),
  );
  channels.handle('jianyingAbort', async draft => {
    const run = runs.get(draft?.token);
    if (run) {
      runs.delete(draft.token);
      await rm(run.tmpDir, { recursive: true, force: true }).catch(error =>
        log.warn('删除临时草稿目录失败', run.tmpDir, error),
      );
    }
    return { success: true };
  });
}
