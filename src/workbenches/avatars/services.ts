/*
 * Creates the page's one library of digital humans and its one store of pending clips, and ties
 * them together. A clip that is ready goes into the library through `save`, and its ending is told
 * in a toast. Components read both through the hooks below.
 */
import { useSyncExternalStore } from 'react';
import { toast } from '@/kit/dialogs/toast';
import { presenterLibraryStore } from '../koubo/steps/presenterLibraryStore';
import type { AvatarRecord, PendingClip } from './records';
import { createAvatarLibrary } from './store/avatarLibrary';
import { createPendingClipStore } from './store/pendingClips';

function tellEnding({ status, request: { name } }: PendingClip) {
  const id = 'avatar-clip';
  if (status === 'done') toast.success(`数字人「${name}」已生成，已存入数字人库`, { id });
  else toast.error(`数字人「${name}」生成失败，可在数字人库里查看原因并重试`, { id });
}

/** These services live as long as the page. */
export const avatarLibrary = createAvatarLibrary();
export const pendingClips = createPendingClipStore({
  generate: async (input, run) => (await import('./clips/gatewayClip')).generateGatewayClip(input, run),
  save: async avatar => (await avatarLibrary.create(avatar)) !== null,
  isSaved: clip => avatarLibrary.list().some(({ videoUrl }) => videoUrl === clip.videoUrl),
  notify: tellEnding,
});

// While the library is still loading it doesn't count as missing; only a finished load without
// storage does.
avatarLibrary.subscribe(() => {
  const { ready, available } = avatarLibrary;
  presenterLibraryStore.setState({ isMissing: ready && !available });
});

/** Reads both; after a load that failed, it tries again. A finished job asks the library whether it is there. */
export async function openAvatars(): Promise<void> {
  // The library comes first because `isSaved` looks in its list, which has to be loaded by then.
  await avatarLibrary.hydrate();
  await pendingClips.hydrate();
}

/** The newest first. */
export const useAvatars = (): readonly AvatarRecord[] =>
  useSyncExternalStore(avatarLibrary.subscribe, avatarLibrary.list);

/**
 * Two subscriptions, because a snapshot that built a new object at each call would look changed to
 * React each time and render without end.
 */
export function useAvatarLibraryState(): { ready: boolean; available: boolean } {
  const ready = useSyncExternalStore(avatarLibrary.subscribe, () => avatarLibrary.ready);
  const available = useSyncExternalStore(avatarLibrary.subscribe, () => avatarLibrary.available);
  return { ready, available };
}

/** The oldest first. */
export const usePendingClips = (): readonly PendingClip[] =>
  useSyncExternalStore(pendingClips.subscribe, pendingClips.list);
