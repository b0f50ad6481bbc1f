/*
 * Writes a draft through the bridge in a fixed order: `begin` opens a folder and gives a token,
 * `putFile` sends the media one by one, and `commit` hands over both records as JSON. Any failure
 * after `begin` leads to `abort` with the same token. Errors from the bridge are turned into one
 * class whose message the user can read. Finding the root and naming the folder are separate steps
 * that a caller can use beforehand.
 */
import type { BridgeMethod, BridgeParams, BridgeResult } from '@/common/cutBridge/methods';
import { createLog } from '@/common/log';
import { BridgeError, bridgeErrorMessage, type WorkbenchBridge } from '../../bridge/bridgeClient';
import { buildJianyingDraft, type JianyingDraftInput } from './buildDraft';
import type { DroppedFeature } from './droppedFeatures';

const log = createLog('jianying');

export const DRAFT_FAILURE = '导出剪映草稿失败，请稍后重试。';

/** A failure whose message can be shown as it is. */
export class JianyingExportError extends Error {
  override name = 'JianyingExportError';
}

/**
 * Logs the original error and keeps it as the `cause`. The message is the bridge's own if there is
 * one, then a hint to update for an unknown method, then the general failure.
 */
export async function callJianying<Method extends BridgeMethod & `jianying.${string}`>(
  bridge: WorkbenchBridge,
  method: Method,
  params: BridgeParams<Method>,
): Promise<BridgeResult<Method>> {
  try {
    // Without the `await` a rejected call would leave the function past the `catch`.
    return await bridge.call(method, params);
  } catch (cause) {
    log.error('bridge call failed', cause);
    const isOutdated = cause instanceof BridgeError && cause.code === 'UNKNOWN_METHOD';
    const fallback = isOutdated ? '当前版本不支持导出剪映草稿，请更新Tavrel。' : DRAFT_FAILURE;
    throw new JianyingExportError(bridgeErrorMessage(cause) || fallback, { cause });
  }
}

/** Never fails: a studio that doesn't answer counts as one without drafts. */
export async function findDraftRoot(bridge?: WorkbenchBridge): Promise<BridgeResult<'jianying.getRoot'>> {
  // Without a bridge the whole chain is skipped, the `catch` included, and the default below is
  // returned.
  const found = await bridge?.call('jianying.getRoot', {}).catch(error => log.warn('getRoot failed', error));
  return found ?? { supported: false, root: null };
}

/** Such as "旅行-剪映草稿-20260305-0907". */
export function draftFolderName(projectName: string, date: Date): string {
  // Pads to at least two digits, so March 5th gives 0305 while a year keeps its four.
  const digits = (...numbers: number[]) => numbers.map(number => String(number).padStart(2, '0')).join('');
  const day = digits(date.getFullYear(), date.getMonth() + 1, date.getDate());
  return `${projectName.trim() || '未命名'}-剪映草稿-${day}-${digits(date.getHours(), date.getMinutes())}`;
}

export interface JianyingExportSource
  extends Pick<JianyingDraftInput, 'tracks' | 'media' | 'canvas' | 'background' | 'fps'> {
  projectName: string;
}

export interface WrittenDraft {
  path: string;
  dropped: DroppedFeature[];
}

interface DraftExport {
  bridge: WorkbenchBridge;
  root: string;
  source: JianyingExportSource;
  /** The share of the media's bytes that has been sent. */
  onProgress?: (progress: number) => void;
  now?: () => Date;
}

/** Fails with a `JianyingExportError`, and leaves nothing in the root then. */
export async function exportJianyingDraft({
  bridge,
  root,
  source,
  onProgress,
  now = () => new Date(),
}: DraftExport): Promise<WrittenDraft> {
  // Read once, so that the folder's name and the times in the meta data agree even if the export
  // takes minutes.
  const time = now();
  const proposed = draftFolderName(source.projectName, time);
  // Outside the `try`, because without a token there is nothing to abort.
  const { token, draftDir, sep } = await callJianying(bridge, 'jianying.begin', {
    root,
    draftName: proposed,
  });
  try {
    // The host decides on the folder, so its name is read back from the path: `/r/d` gives `d`.
    // The proposal serves when the path ends in a separator.
    const draftName = draftDir.split(sep).at(-1) || proposed;
    const draft = buildJianyingDraft({
      ...source,
      draftName,
      draftRoot: root,
      draftDir,
      sep,
      nowMs: time.getTime(),
    });
    // Media without a blob have no bytes to send and are passed over.
    const copies = draft.files.flatMap(({ mediaId, relPath }) => {
      const bytes = source.media.find(({ id }) => id === mediaId)?.file;
      return bytes ? [{ relPath, bytes }] : [];
    });
    const total = copies.reduce((sum, { bytes }) => sum + bytes.size, 0);
    let sent = 0;
    for (const copy of copies) {
      await callJianying(bridge, 'jianying.putFile', { token, ...copy });
      sent += copy.bytes.size;
      // Files that are all empty add up to 0, and 0 / 0 would report `NaN`.
      onProgress?.(total > 0 ? sent / total : 1);
    }
    // Comes after the last file, so a failed copy never reaches the commit.
    const { path } = await callJianying(bridge, 'jianying.commit', {
      token,
      draftContent: JSON.stringify(draft.draftContent),
      draftMeta: JSON.stringify(draft.draftMeta),
    });
    return { path, dropped: draft.dropped };
  } catch (cause) {
    // A failure of the abort itself is swallowed, as it would hide the error that led here.
    await bridge.call('jianying.abort', { token }).catch(() => {});
    // Already logged and worded by `callJianying`.
    if (cause instanceof JianyingExportError) throw cause;
    log.error('export failed', cause);
    throw new JianyingExportError(DRAFT_FAILURE, { cause });
  }
}
