import { callStyleApi } from '../plaza/styleApi';
import { part, withQuery } from './query';

export interface PlazaStyleItem {
  id: number | string;
  name: string;
  media_type: 'image' | 'video';
  media_url: string;
  cover_url?: string;
  favorited: boolean;
  /** Missing for the platform's own. */
  author_name?: string;
  hot: number;
}

export interface StylePage {
  items: PlazaStyleItem[];
  next_cursor: string | null;
}

interface StyleQuery {
  category?: string | null;
  mediaType?: string;
  keyword?: string;
  cursor?: string | null;
  limit?: number;
}

const path = '/api/styles';

export const listStyles = (query: StyleQuery) => callStyleApi<StylePage>('GET', withQuery(path, query));
export const listFavoriteStyles = () => callStyleApi<StylePage>('GET', `${path}/favorites`);
export const listRecentStyles = () => callStyleApi<StylePage>('GET', `${path}/recent`);
export const listStyleCategories = () =>
  callStyleApi<{ items: { id: number; name: string; parent_id: number | null }[] }>(
    'GET',
    `${path}/categories`,
  );
export const favoriteStyle = (id: number | string, isFavorite: boolean) =>
  callStyleApi(isFavorite ? 'POST' : 'DELETE', `${path}/${part(id)}/favorite`);
