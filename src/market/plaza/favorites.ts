import { createAccountStore } from '@/account/accountStore';
import { errorMessage } from '@/common/errors';
import { sendWindowEvent } from '@/common/windowEvents';
import { toast } from '@/kit/dialogs/toast';
import type { PlazaTemplateItem } from '../records';
import { addFavorite, removeFavorite } from '../requests/browse';

interface Favorites {
  /** What the user has changed since the lists were loaded. */
  changed: Readonly<Record<string, boolean>>;
  busyId?: string;
}

const favorites = createAccountStore<Favorites>({ changed: {} });

async function toggle(id: string, isFavorited: boolean): Promise<void> {
  if (favorites.useStore.getState().busyId) return;
  const write = favorites.writer();
  write({ busyId: id });
  try {
    await (isFavorited ? removeFavorite(id) : addFavorite(id));
    write({ changed: { ...favorites.useStore.getState().changed, [id]: !isFavorited } });
    sendWindowEvent('orvex_plaza_favorites_changed');
  } catch (error) {
    toast.error(errorMessage(error, isFavorited ? '取消收藏失败，请重试' : '收藏失败，请重试'));
  }
  write({ busyId: undefined });
}

/** The prompts that the user has marked, for every view of the plaza. */
export function usePromptFavorites() {
  const { changed, busyId } = favorites.useStore();
  return {
    busyId,
    toggle,
    isOn: ({ id, is_favorited }: PlazaTemplateItem) => changed[id] ?? Boolean(is_favorited),
  };
}
