import { useMemo, useSyncExternalStore } from 'react';
import { withTimeout } from '@/common/async';
import { persistLibraryMedia } from '@/storage/assets/persistMedia';
import { getAvatarDB, storePersistence } from '@/storage/collections/databases';
import { rehostAvatarMedia } from '../clips/uploads';
import {
  type PortraitDeps,
  portraitKind,
  rehostTimeoutMs,
  resumePortraits,
  startPortraitBatch,
} from './portraits/runPortraits';
import type { PortraitBatch, PortraitRequest, StudioImage } from './records';
import { createAvatarStudioStore } from './store/studioStore';

/** Lives as long as the page, so that portraits outlive every window of the studio. */
export const avatarStudioStore = createAvatarStudioStore({
  batches: storePersistence<PortraitBatch>(getAvatarDB, 'studio_batches'),
  images: storePersistence<StudioImage>(getAvatarDB, 'studio_images'),
});

const rehost = (address: string) => rehostAvatarMedia(address, 'image');

// The store loads with the page, and all that speaks to image models when there is something to draw.
export const portraitOrder = portraitKind({
  collect: async (task, access) =>
    (await import('@/generation/panels/drawPicture')).collectDrawn(task, access),
  rehost,
  keepLocally: address => persistLibraryMedia(address, 'image'),
});

const deps: PortraitDeps = {
  store: avatarStudioStore,
  kind: portraitOrder,
  send: async (...order) => (await import('./portraits/drawPortrait')).sendPortrait(...order),
};

export const startPortraits = (request: PortraitRequest) => startPortraitBatch(request, deps);

/** Reads what is stored, and goes on with what was ordered before. After a load that failed, it tries again. */
export async function openPortraits(): Promise<void> {
  await avatarStudioStore.hydrate();
  await resumePortraits(deps);
}

const { subscribe } = avatarStudioStore;

/** The lasting address of a picture that lies elsewhere. */
export const hostReference = (address: string): Promise<string> =>
  withTimeout(rehost(address), rehostTimeoutMs, '参考图上传超时，请重试');

/** The lasting address of a drawn portrait, which gets it now if its upload has failed. */
export async function hostPortrait(batchId: string, index: number): Promise<string> {
  const { url = '', isUnhosted } = avatarStudioStore.batch(batchId)?.images[index] ?? {};
  if (!isUnhosted) return url;
  const hosted = await withTimeout(rehost(url), rehostTimeoutMs, '转存超时，请重试');
  await avatarStudioStore.fill(batchId, index, { url: hosted });
  return hosted;
}

/** The newest first. */
export const useStudioImages = (): readonly StudioImage[] =>
  useSyncExternalStore(subscribe, avatarStudioStore.images);

/** Whether the last load has succeeded: else an empty list says nothing. */
export const usePortraitsAvailable = (): boolean =>
  useSyncExternalStore(subscribe, () => avatarStudioStore.available);

/** The newest first. Stays the same while pictures arrive. */
export function usePortraitBatchIds(): readonly string[] {
  const ids = useSyncExternalStore(subscribe, () =>
    avatarStudioStore
      .batches()
      .map(({ id }) => id)
      .join(),
  );
  return useMemo(() => (ids ? ids.split(',') : []), [ids]);
}

/** Drawn anew only when something of this batch changes. */
export const usePortraitBatch = (id: string): PortraitBatch | undefined =>
  useSyncExternalStore(subscribe, () => avatarStudioStore.batch(id));

export const useIsPortraitRunning = (batchId: string): boolean =>
  useSyncExternalStore(subscribe, () => avatarStudioStore.isRunning(batchId));

export const useIsRestyling = (avatarId: string): boolean =>
  useSyncExternalStore(subscribe, () => avatarStudioStore.isRestyling(avatarId));
