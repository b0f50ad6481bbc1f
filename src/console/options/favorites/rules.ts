import { mediaKindOf } from '@/common/mediaTypes';
import { isUsableText } from '@/common/texts';
import { type DockModule, dockModuleOfSlug, dockModules, isPresetModule } from '../dock/modules';
import type { PlazaFavorite } from '../plaza';

export type GroupedFavorites = Record<DockModule, PlazaFavorite[]>;

export interface FavoritesState {
  /** The marketplace is there for this user. Without it, nothing of the favourites is shown. */
  enabled: boolean;
  /** Null until a load has succeeded, and after one has failed. */
  favorites: PlazaFavorite[] | null;
  grouped: GroupedFavorites | null;
  /** The number of favourites whose kind this version doesn't know. */
  unknownCount: number;
  isLoading: boolean;
  error: string | null;
}

/** The content of one module's favourites tab. */
export interface DockFavoritesView extends Pick<FavoritesState, 'error' | 'unknownCount'> {
  module: DockModule;
  items: PlazaFavorite[] | null;
}

export const isUsableFavorite = ({ prompt }: PlazaFavorite): boolean => isUsableText(prompt);

const isLibrarySlug = (slug: unknown) => slug === 'library';

export function groupFavorites(favorites: PlazaFavorite[]) {
  const groups = dockModules.map(module => [
    module,
    favorites.filter(({ type_slug }) => type_slug === module),
  ]);
  const unknown = favorites.filter(
    ({ type_slug }) => !dockModuleOfSlug(type_slug) && !isLibrarySlug(type_slug),
  );
  return { favorites, grouped: Object.fromEntries(groups) as GroupedFavorites, unknownCount: unknown.length };
}

export function favoriteCoverImage(favorite: PlazaFavorite): string | undefined {
  if (!favorite.cover_url || !isUsableFavorite(favorite)) return undefined;
  const kind = mediaKindOf(favorite.cover_url.replace(/[#?].*/s, ''));
  return kind === 'video' || kind === 'audio' ? undefined : favorite.cover_url;
}

/** One field of the usable favourites, by their ids. */
export function favoriteMap(
  favorites: readonly PlazaFavorite[],
  field: 'prompt' | 'title' | 'template_id',
): Record<string, string> {
  return Object.fromEntries(
    favorites.filter(isUsableFavorite).flatMap(({ id, [field]: text }) => (text ? [[id, text]] : [])),
  );
}

export function buildDockFavoritesView(
  { enabled, grouped, error, unknownCount }: FavoritesState,
  module: DockModule,
): DockFavoritesView | undefined {
  return enabled ? { module, items: grouped?.[module] ?? null, error, unknownCount } : undefined;
}

/** Whether a module's panel would be empty. */
export const isDockModuleDisabled = (grouped: GroupedFavorites | null, module: DockModule): boolean =>
  !isPresetModule(module) && grouped?.[module].length === 0;
