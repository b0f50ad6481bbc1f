import { randomUUID } from 'node:crypto';
import { mkdir, rm, writeFile } from 'node:fs/promises';
import { join, sep } from 'node:path';
import { createSerialQueue } from '@/common/async';
import { failedAt } from '@/common/errors';
import { createLog } from '@/common/log';
import { bytesFromPayload } from '../bytesFromPayload';
import type { Caller, ChannelRegistry } from '../channels';
import { resultOf } from '../resultOf';
import type { HostServices } from '../services';
import { gatherPiece } from '../storage/filePieces';
import { renamePatiently } from '../storage/replaceFile';
import { detectDraftRoot, freeFolderName, isSafeRelativePath, isTaken, isUsableFolder } from './draftFolders';

const log = createLog('jianying');

interface DraftExportRun {
  tmpDir: string;
  finalDir: string;
  stopWatching(): void;
}

const failWith =
  (step: string) =>
  (cause: unknown): never => {
    throw failedAt(step, cause);
  };

/** A draft grows in a hidden folder and gets its name when it is whole, so that Jianying never sees half of one. */
export function registerDraftExportHandlers(
  channels: ChannelRegistry,
  { desktop }: Pick<HostServices, 'desktop'>,
): void {
  const runs = new Map<string, DraftExportRun>();
  /** A draft that is being saved isn't removed half. */
  const inTurn = createSerialQueue();

  function runOf(token: string): DraftExportRun {
    const run = runs.get(token);
    if (!run) throw new Error('导出会话已失效，请重新导出');
    return run;
  }

  const remove = (token: string) =>
    inTurn(token, async () => {
      const run = runs.get(token);
      if (!run) return;
      runs.delete(token);
      run.stopWatching();
      await rm(run.tmpDir, { recursive: true, force: true }).catch(error =>
        log.warn('删除临时草稿目录失败', run.tmpDir, error),
      );
    });

  async function begin(caller: Caller, root: string, draftName: string) {
    const name = await freeFolderName(root, draftName);
    const token = randomUUID();
    const tmpDir = join(root, `.${name}.tmp-${token.slice(0, 8)}`);
    const finalDir = join(root, name);
    await mkdir(join(tmpDir, 'materials'), { recursive: true });
    runs.set(token, { tmpDir, finalDir, stopWatching: caller.onGone(() => void remove(token)) });
    return { token, draftDir: finalDir, sep };
  }

  channels.handle('jianyingDetectRoot', detectDraftRoot);
  channels.handleFrom(
    'jianyingPickRoot',
    async (caller, options) =>
      (await desktop.chooseFolder(caller, { title: options?.title || '选择文件夹' })) ?? null,
  );
  channels.handleFrom(
    'jianyingBegin',
    resultOf(async (caller, { root, draftName }) => {
      if (!(await isUsableFolder(root))) throw new Error(`草稿目录不存在或不可用：${root}`);
      return begin(caller, root, String(draftName ?? '')).catch(failWith('创建草稿目录失败'));
    }),
  );
  channels.handleFrom(
    'jianyingPutFile',
    resultOf((caller, { token, relPath, bytes: payload, piece = { offset: 0 } }) =>
      inTurn(token, async () => {
        const { tmpDir } = runOf(token);
        if (!isSafeRelativePath(relPath)) throw new Error(`非法的素材路径：${relPath}`);
        const bytes = bytesFromPayload(payload);
        if (!bytes) throw new Error('素材字节格式不对');
        const path = join(tmpDir, ...relPath.split('/'));
        await gatherPiece(caller, path, bytes, piece).catch(failWith('写入素材失败'));
      }),
    ),
  );
  channels.handle(
    'jianyingCommit',
    resultOf(({ token, draftContent, draftMeta }) =>
      inTurn(token, async () => {
        const { tmpDir, finalDir, stopWatching } = runOf(token);
        if (typeof draftContent !== 'string' || typeof draftMeta !== 'string')
          throw new Error('草稿内容格式不对');
        const notSaved = failWith('保存草稿失败');
        const texts = {
          'draft_content.json': draftContent,
          'draft_info.json': draftContent,
          'draft_meta_info.json': draftMeta,
        };
        for (const [name, text] of Object.entries(texts))
          await writeFile(join(tmpDir, name), text).catch(notSaved);
        if (await isTaken(finalDir)) throw new Error(`同名草稿已存在：${finalDir}`);
        await renamePatiently(tmpDir, finalDir).catch(notSaved);
        runs.delete(token);
        stopWatching();
        return { path: finalDir };
      }),
    ),
  );
  channels.handle('jianyingAbort', async draft => {
    await remove(draft?.token);
    return { success: true };
  });
}
