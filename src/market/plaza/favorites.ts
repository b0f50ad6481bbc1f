/*
 * Lets the user mark and unmark works, with the state shared by every component that uses the
 * hook. Changes are kept apart from the loaded lists and laid over them when read, so a list
 * needn't be fetched again to show them.
 */
import { createAccountStore } from '@/account/accountStore';
import { sendWindowEvent } from '@/common/windowEvents';
import { toast } from '@/kit/dialogs/toast';
import type { PlazaTemplateItem } from '../records';
import { addFavorite, removeFavorite } from '../requests/browse';

interface Favorites {
  /** What the user has changed since the lists were loaded. */
  changed: Readonly<Record<string, boolean>>;
  busy: Readonly<Record<string, boolean>>;
}

const favorites = createAccountStore<Favorites>({ changed: {}, busy: {} });

async function toggle(id: string, isFavorited: boolean): Promise<void> {
  // A second click while the first request is running is ignored.
  if (favorites.useStore.getState().busy[id]) return;
  const write = favorites.writer();
  // Reads the state anew at each write: another work may have been toggled during the wait.
  const setBusy = (isBusy: boolean) =>
    write({ busy: { ...favorites.useStore.getState().busy, [id]: isBusy } });
  setBusy(true);
  try {
    await (isFavorited ? removeFavorite(id) : addFavorite(id));
    write({ changed: { ...favorites.useStore.getState().changed, [id]: !isFavorited } });
    sendWindowEvent('orvex_plaza_favorites_changed');
  } catch (error) {
    toast.failure(isFavorited ? '取消收藏失败' : '收藏失败', error);
  }
  setBusy(false);
}

/** The prompts that the user has marked, for every view of the plaza. */
export function usePromptFavorites() {
  const { changed, busy } = favorites.useStore();
  return {
    isBusy: (id: string) => busy[id] ?? false,
    toggle,
    // A recorded false also wins over the list's flag, since `??` passes over only null and
    // undefined.
    isOn: ({ id, is_favorited }: PlazaTemplateItem) => changed[id] ?? Boolean(is_favorited),
  };
}
