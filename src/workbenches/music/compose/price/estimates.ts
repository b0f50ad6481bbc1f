import { createLog } from '@/common/log';
import type { QuoteItem } from '@/generation/prices/quotes/records';
import { gatewayTaskQuoteRequest } from '@/models/tasks/gatewayTask';
import { planCreateRequests, planRemixRequests } from '../../jobs/plannedRequests';
import type { MusicRequest } from '../../jobs/requests';
import { planRemix } from '../../model/chains';
import { engineName } from '../../model/engines';
import {
  type CreateEngine,
  type CreateSongInput,
  isPlayable,
  type RemixOptions,
  type RemixSongInput,
} from '../../model/musicWork';
import { remixEngine, remixPreparation } from '../../model/remixRules';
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

type SongWish = Omit<CreateSongInput, 'textModelId'> | Omit<RemixSongInput, 'textModelId'>;

const requestsOf = (wish: SongWish) =>
  'source' in wish ? planRemixRequests(wish) : planCreateRequests(wish);

/** The price requests of a song that could be ordered as it stands; null when it couldn't. */
export function buildQuoteRequests(wish: SongWish): QuoteItem[] | null {
  if (!('source' in wish) || isPlayable(wish.source)) return requestsOf(wish).map(quoteItem);
  log.info('音乐报价请求构造失败', '参考音乐尚未完成');
  return null;
}

const modelsOf = (wish: SongWish) => requestsOf(wish).map(({ model }) => model);

type RunFacts =
  | { page: 'create'; model: CreateEngine }
  | ({ page: 'remix'; sourceInstrumental: boolean; stretch: boolean } & Omit<RemixOptions, 'tempo'>);

/** Names the model and the steps of a run. */
export function describeRunNote(run: RunFacts): string {
  if (run.page === 'create') return engineName(run.model);
  const traits = { ...run, instrumental: run.sourceInstrumental };
  const preparation = remixPreparation(traits);
  const engine = remixEngine(traits);
  if (preparation === 'upload-vocal') return `${engineName('mureka-v9')} · 含人声提取`;
  return [
    engineName(engine),
    engine === 'mureka-v9' && '以原曲为参考',
    preparation === 'cover-preprocess' && '换词含前处理',
    run.stretch && '本机变速不收费',
  ]
    .filter(Boolean)
    .join(' · ');
}

export const estimateCreation = (wish: Omit<CreateSongInput, 'textModelId'>): MusicPriceEstimate => ({
  modelIds: modelsOf(wish),
  quotes: buildQuoteRequests(wish),
  note: describeRunNote({ page: 'create', model: wish.model }),
  noteWithoutPrice: true,
});

/** Most references are sung. */
const anySong = externalSong('', 0, { title: '', lyrics: '', instrumental: false });

type RemixWish = Omit<RemixSongInput, 'textModelId' | 'source'> & {
  source: RemixSongInput['source'] | undefined;
};

/** The price of a remix that may still lack its reference. */
export function estimateRemix({ source, ...options }: RemixWish): MusicPriceEstimate {
  const wish = { ...options, source: source ?? anySong };
  return {
    modelIds: modelsOf(wish),
    quotes: source ? buildQuoteRequests(wish) : null,
    note: describeRunNote({
      ...options,
      page: 'remix',
      sourceInstrumental: wish.source.instrumental,
      stretch: planRemix(wish).includes('stretch'),
    }),
    noteWithoutPrice: true,
  };
}
