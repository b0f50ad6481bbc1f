import { create } from 'zustand';
import { useAuthState } from '@/account/authState';
import { errorMessage } from '@/common/errors';
import { isRecord } from '@/common/isRecord';
import { onWindowEvent } from '@/common/windowEvents';
import { subscribeConfigs } from '@/platform/features/currentConfigs';
import { consoleNeighbours } from '../../neighbours';
import type { PlazaClient, PlazaFavorite } from '../plaza';
import { type FavoritesState, groupFavorites } from './rules';

export const plazaFavoritesChangedEvent = 'orvex_plaza_favorites_changed';

const noFavorites: FavoritesState = {
  enabled: false,
  favorites: null,
  grouped: null,
  unknownCount: 0,
  isLoading: false,
  error: null,
};

/** The user's favourites, for every panel that shows them. Nothing of them is stored on this device. */
export const usePlazaFavorites = create(() => noFavorites);

export function availablePlaza(): PlazaClient | undefined {
  const { plaza } = consoleNeighbours;
  return plaza?.isMarketplaceAvailable() ? plaza : undefined;
}

const isFavorite = (value: unknown): value is PlazaFavorite => isRecord(value) && value.id != null;

async function load(plaza: PlazaClient): Promise<Partial<FavoritesState>> {
  try {
    const answer = await plaza.listFavorites();
    const list = isRecord(answer) && 'items' in answer ? answer.items : answer;
    if (!Array.isArray(list)) return { error: '收藏列表格式异常' };
    // A chosen id is stored as text, and must find its favourite again.
    return groupFavorites(
      list.filter(isFavorite).map(favorite => ({ ...favorite, id: String(favorite.id) })),
    );
  } catch (error) {
    return { error: errorMessage(error, '加载失败') };
  }
}

let latestLoad = 0;

/** Loads the favourites anew. Of loads that overlap, the last one counts. */
export async function reloadPlazaFavorites(): Promise<void> {
  const sequence = ++latestLoad;
  const plaza = availablePlaza();
  if (!plaza) return usePlazaFavorites.setState(noFavorites, true);
  usePlazaFavorites.setState({ enabled: true, isLoading: true, error: null });
  const loaded = await load(plaza);
  if (sequence === latestLoad) usePlazaFavorites.setState({ ...noFavorites, enabled: true, ...loaded });
}

/** Loads the favourites, and again whenever they or the login change. Answers how to stop. */
export function followPlazaFavorites(): () => void {
  void reloadPlazaFavorites();
  const stopChanges = onWindowEvent(plazaFavoritesChangedEvent, reloadPlazaFavorites);
  const stopLogins = useAuthState.subscribe((now, before) => {
    if (now.isAuthenticated !== before.isAuthenticated) void reloadPlazaFavorites();
  });
  // The back end's switches may come after the project was opened.
  let wasAvailable = availablePlaza() !== undefined;
  const stopSwitches = subscribeConfigs(() => {
    const isAvailable = availablePlaza() !== undefined;
    if (isAvailable !== wasAvailable) void reloadPlazaFavorites();
    wasAvailable = isAvailable;
  });
  return () => {
    stopSwitches();
    stopChanges();
    stopLogins();
  };
}
