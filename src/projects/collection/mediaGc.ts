import { createSerialQueue } from '@/common/async';
import { createLog } from '@/common/log';
import { platformHost } from '@/platform/platformHost';
import { conversationManager } from '@/storage/services';
import { flushProjects } from '../flushing';
import { collectMediaReferences } from './mediaReferences';

const log = createLog('media-gc');

/** The host reads the files of projects and conversations itself: what waits to be written goes first. */
async function freshReferences(): Promise<string[]> {
  await Promise.all([flushProjects(), conversationManager.flushConversations()]);
  return collectMediaReferences();
}

export const planMediaGc = async (scope?: readonly string[]) =>
  platformHost.media.mediaGcPlan(await freshReferences(), scope);
export const sweepMediaGc = async (token: string) =>
  platformHost.media.mediaGcSweep(token, await freshReferences());
export const purgeMediaTrash = async () => platformHost.media.mediaTrashPurge('all', await freshReferences());

const inTurn = createSerialQueue<'sweep'>();

/** Moves the media of projects that were deleted for good into the trash, as far as nothing else names them. Only logs. */
export function sweepDeletedMedia(scope: readonly string[]): Promise<void> {
  return inTurn('sweep', async () => {
    if (scope.length === 0 || !platformHost.capabilities.localFiles) return;
    const { token, files, blocked, scoped } = await planMediaGc(scope);
    if (blocked || files === 0) return;
    if (!scoped) return log.warn('主进程未按范围计划，跳过自动清扫');
    const { failed } = await sweepMediaGc(token);
    if (failed.length > 0) log.warn('部分文件未能移入回收站:', failed);
  }).catch(error => log.error('彻底删除后的自动清扫失败:', error));
}
