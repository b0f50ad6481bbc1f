import { callMarketplaceApi } from '@/platform/marketplaceApi';
import { categoryRecords } from '../plaza/lists/categories';
import type {
  ListingKind,
  MktCategory,
  MktOutcome,
  MktPromptType,
  MktTopic,
  MktWorkDetail,
  Page,
  PlazaAuctionItem,
  PlazaTemplateItem,
} from '../records';
import { type PageQuery, part, withQuery } from './query';
import { withPublicMedia } from './shownMedia';

export interface AuctionQuery extends PageQuery {
  mode?: string | null;
  category_id?: string | null;
  tag_id?: string | null;
  rank?: string;
  kw?: string;
}

export interface TemplateQuery extends AuctionQuery {
  board?: ListingKind;
  type_id?: number | null;
  hide_outcomeless_prompts?: 1;
  hide_audio?: 1;
}

export interface SuggestedTopic {
  id: number;
  name: string;
  usage_count: number;
}

const read = async <Data>(path: string, fields: object = {}) =>
  withPublicMedia(await callMarketplaceApi<Data>('GET', withQuery(`/api/mkt${path}`, fields)));

async function readList<Row>(path: string, fields?: object): Promise<Row[]> {
  const list = await read<Row[]>(path, fields);
  return Array.isArray(list) ? list : [];
}

export const listTemplates = (query: TemplateQuery) => read<Page<PlazaTemplateItem>>('/templates', query);
export const listAuctions = (query: AuctionQuery) => read<Page<PlazaAuctionItem>>('/auctions', query);
export const listTemplateCategories = async () => categoryRecords(await readList<MktCategory>('/categories'));
export const listPromptTypes = () => readList<MktPromptType>('/types');
export const listPresetTopics = () => readList<MktTopic>('/topics', { preset: 1 });
export const suggestTopics = (name: string, limit?: number) =>
  readList<SuggestedTopic>('/topics', { name, limit });

export const fetchWorkDetail = (id: string) => read<MktWorkDetail>(`/templates/${part(id)}`);
export const listOutcomes = (id: string, query: PageQuery) =>
  read<Page<MktOutcome>>(`/templates/${part(id)}/outcomes`, query);
/** What is paid for, as it came: `fetchGatedContent` checks it. */
export const fetchRawContent = (id: string) => read<unknown>(`/templates/${part(id)}/content`);

export const listFavorites = () => read<{ items: unknown[] }>('/favorites');
export const addFavorite = (id: string) =>
  callMarketplaceApi('POST', '/api/mkt/favorites', { template_id: id });
export const removeFavorite = (id: string) => callMarketplaceApi('DELETE', `/api/mkt/favorites/${part(id)}`);
