import { assetHashOf, isAssetReference } from '@/common/assetUrl';
import { platformHost } from '@/platform/platformHost';
import { isMissingFromCloud } from '../../sync/media/downloadQueue';
import { hasFailedUpload, isLeftBehind } from './cloudPresence';

/** Why a medium of a synced project can't be shown here. */
export type MediaSyncState = 'pending' | 'local-only' | 'upload-failed';

export const mediaSyncLabels: Record<MediaSyncState, string> = {
  pending: '素材同步中',
  'local-only': '仅在原设备',
  'upload-failed': '上传失败',
};

/** The browser edition can't load an asset reference itself: it has to be turned into another address. */
export function needsResolving(address: string): boolean {
  return !platformHost.capabilities.localFiles && isAssetReference(address);
}

/** Why a resolved address can't be shown yet; nothing when it can. The desktop edition never waits. */
export function mediaSyncStateOf(url: string | null | undefined): MediaSyncState | undefined {
  if (!url || !needsResolving(url)) return undefined;
  const hash = assetHashOf(url);
  if (hash && hasFailedUpload(hash)) return 'upload-failed';
  // Media that the cloud has or will have are named by their hash. A path means that the file stays on its device.
  return !hash || isLeftBehind(hash) ? 'local-only' : (localOnlyStateOf(url) ?? 'pending');
}

/** For a medium that could not be downloaded because the cloud doesn't have it. */
export function localOnlyStateOf(url: string | null | undefined): 'local-only' | undefined {
  const hash = url && assetHashOf(url);
  return hash && isMissingFromCloud(hash) ? 'local-only' : undefined;
}
