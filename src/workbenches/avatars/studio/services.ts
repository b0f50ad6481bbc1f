import { useSyncExternalStore } from 'react';
import { persistLibraryMedia } from '@/storage/assets/persistMedia';
import { getAvatarDB, storePersistence } from '@/storage/collections/databases';
import { rehostAvatarMedia } from '../clips/uploads';
import { collectPortrait, drawPortrait } from './portraits/drawPortrait';
import { type PortraitDeps, resumePortraits, startPortraitBatch } from './portraits/runPortraits';
import type { PortraitBatch, PortraitRequest, StudioImage } from './records';
import { createAvatarStudioStore } from './store/studioStore';

/** One for the page's life, so that what is drawn outlives every window. */
export const avatarStudioStore = createAvatarStudioStore({
  batches: storePersistence<PortraitBatch>(getAvatarDB, 'studio_batches'),
  images: storePersistence<StudioImage>(getAvatarDB, 'studio_images'),
});

const deps: PortraitDeps = {
  store: avatarStudioStore,
  generate: drawPortrait,
  collect: collectPortrait,
  rehost: address => rehostAvatarMedia(address, 'image'),
  keepLocally: address => persistLibraryMedia(address, 'image'),
};

export const startPortraits = (request: PortraitRequest) => startPortraitBatch(request, deps);

/** Reads what is stored, and goes on with what was ordered before. After a load that failed, it tries again. */
export async function openPortraits(): Promise<void> {
  await avatarStudioStore.hydrate();
  await resumePortraits(deps);
}

const { subscribe } = avatarStudioStore;

/** The newest first. */
export const useStudioImages = (): readonly StudioImage[] =>
  useSyncExternalStore(subscribe, avatarStudioStore.images);

export const usePortraitBatches = (): readonly PortraitBatch[] =>
  useSyncExternalStore(subscribe, avatarStudioStore.batches);

/** Drawn anew only when something of this batch changes. */
export const usePortraitBatch = (id: string): PortraitBatch | undefined =>
  useSyncExternalStore(subscribe, () => avatarStudioStore.batch(id));

export const useIsPortraitRunning = (batchId: string): boolean =>
  useSyncExternalStore(subscribe, () => avatarStudioStore.isRunning(batchId));

export const useIsRestyling = (avatarId: string): boolean =>
  useSyncExternalStore(subscribe, () => avatarStudioStore.isRestyling(avatarId));

export const useIsStudioReady = (): boolean => useSyncExternalStore(subscribe, () => avatarStudioStore.ready);
