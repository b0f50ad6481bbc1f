import { createLog } from '@/common/log';
import type { QuoteItem } from '@/generation/prices/quotes/records';
import { gatewayTaskQuoteRequest } from '@/models/tasks/gatewayTask';
import { plannedRequests } from '../../jobs/plannedRequests';
import type { MusicRequest } from '../../jobs/requests';
import { planRemix } from '../../model/chains';
import { engineName } from '../../model/engines';
import { isPlayable, type SongWish } from '../../model/musicWork';
import { externalSong } from '../../model/sources';

const log = createLog('报价');

/** The price of a run, for `MusicPriceSlot`. */
export interface MusicPriceEstimate {
  /** The models of the price table that it is billed for. */
  modelIds: readonly string[];
  /** Asks the gateway for the price of just this run. */
  quotes?: readonly QuoteItem[] | null;
  /** The model, and the other steps. */
  note?: string;
  noteWithoutPrice?: boolean;
}

const quoteItem = ({ category, body }: MusicRequest): QuoteItem => ({
  modelId: String(body.model),
  request: gatewayTaskQuoteRequest(category, body),
  multiplier: 1,
  unit: '次',
});

/** Stands for the reference that a remix still lacks. Most are sung. */
export const anySong = externalSong('', 0, { title: '', lyrics: '', instrumental: false });

/** The price requests of a song that could be ordered as it stands; null when it couldn't. */
export function buildQuoteRequests(wish: SongWish): QuoteItem[] | null {
  if (!('source' in wish) || isPlayable(wish.source)) return plannedRequests(wish).map(quoteItem);
  if (wish.source !== anySong) log.info('音乐报价请求构造失败', '参考音乐尚未完成');
  return null;
}

/** Names the model and the further steps of a run. */
export function describeRunNote(wish: SongWish): string {
  if (!('source' in wish)) return engineName(wish.model);
  const { engine, steps } = planRemix(wish);
  if (steps.includes('upload-vocal')) return `${engineName(engine)} · 含人声提取`;
  return [
    engineName(engine),
    engine === 'mureka-v9' && '以原曲为参考',
    steps.includes('cover-preprocess') && '换词含前处理',
    steps.includes('stretch') && '本机变速不收费',
  ]
    .filter(Boolean)
    .join(' · ');
}

export const estimateSong = (wish: SongWish): MusicPriceEstimate => ({
  modelIds: plannedRequests(wish).map(({ model }) => model),
  quotes: buildQuoteRequests(wish),
  note: describeRunNote(wish),
  noteWithoutPrice: true,
});
