import { toAssetUrl } from '@/common/assetUrl';
import { createSerialQueue } from '@/common/async';
import { createLog } from '@/common/log';
import { getPageInstallId } from '@/platform/installId';
import { platformHost } from '@/platform/platformHost';
import { platformMedia } from '@/storage/media/platformMedia';
import { conversationManager } from '@/storage/services';
import { flushProjects } from '../flushing';
import { collectMediaReferences } from './mediaReferences';

const log = createLog('media-gc');

/** Other browsers on this computer share the media, and their cleaning must know what this one names. Only logs. */
export async function noteMediaPage(): Promise<void> {
  const { capabilities, media } = platformHost;
  try {
    if (!capabilities.localFiles || !(await media.mediaGcNotePage(getPageInstallId()))) return;
    await media.mediaGcNotePage(getPageInstallId(), await collectMediaReferences());
  } catch (error) {
    log.warn('素材引用未能登记:', error);
  }
}

/** The host reads the files of projects and conversations itself: what waits to be written goes first. */
async function freshReferences(): Promise<string[]> {
  await Promise.all([flushProjects(), conversationManager.flushConversations()]);
  return collectMediaReferences();
}

export const planMediaGc = async (scope?: readonly string[]) =>
  platformHost.media.mediaGcPlan(await freshReferences(), scope, getPageInstallId());
export const sweepMediaGc = async (token: string) =>
  platformHost.media.mediaGcSweep(token, await freshReferences(), getPageInstallId());
export const purgeMediaTrash = async () =>
  platformHost.media.mediaTrashPurge('all', await freshReferences(), getPageInstallId());

/** Whether some of the media lie in a storage folder of before, which no sweep touches. */
export async function lieInFormerRoot(media: readonly string[]): Promise<boolean> {
  const { rootPath, formerRoots = [] } = (await platformMedia().getStorageConfig?.()) ?? {};
  const within = (root: string) => media.filter(url => url.startsWith(`${toAssetUrl(root)}/`));
  const current = new Set(rootPath && within(rootPath));
  return formerRoots.flatMap(within).some(url => !current.has(url));
}

const inTurn = createSerialQueue<'sweep'>();

/**
 * Moves the media of projects that were deleted for good into the trash, as far as nothing else names them. Answers how
 * much that is, or why nothing may be moved.
 */
export function sweepDeletedMedia(scope: readonly string[]): Promise<{ bytes: number; blocked?: string }> {
  const nothing = { bytes: 0 };
  return inTurn('sweep', async () => {
    if (scope.length === 0 || !platformHost.capabilities.localFiles) return nothing;
    const { token, files, blocked, scoped } = await planMediaGc(scope);
    if (blocked || files === 0) return { ...nothing, blocked };
    if (!scoped) {
      log.warn('主进程未按范围计划，跳过自动清扫');
      return nothing;
    }
    const { failed, bytes } = await sweepMediaGc(token);
    if (failed.length > 0) log.warn('部分文件未能移入回收站:', failed);
    return { bytes };
  }).catch(error => {
    log.error('彻底删除后的自动清扫失败:', error);
    return nothing;
  });
}
