import { errorMessage } from '@/common/errors';
import { createLog } from '@/common/log';
import type { QuoteItem } from '@/generation/prices/quotes/records';
import { gatewayTaskQuoteRequest } from '@/models/tasks/gatewayTask';
import { planCreateRequests, planRemixRequests } from '../../jobs/plannedRequests';
import type { MusicRequest } from '../../jobs/requests';
import { planRemix } from '../../model/chains';
import { engineName } from '../../model/engines';
import type { CreateEngine, CreateSongInput, RemixOptions, RemixSongInput } from '../../model/musicWork';
import { createPriceModels, remixPriceModels } from '../../model/prices';
import { remixEngine, remixPreparation } from '../../model/remixRules';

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

/** The price requests of a song that could be ordered as it stands; null when it couldn't. */
export function buildQuoteRequests(
  input: Omit<CreateSongInput, 'textModelId'> | Omit<RemixSongInput, 'textModelId'>,
): QuoteItem[] | null {
  try {
    return ('source' in input ? planRemixRequests(input) : planCreateRequests(input)).map(quoteItem);
  } catch (error) {
    log.info('音乐报价请求构造失败', errorMessage(error));
    return null;
  }
}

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

export function estimateCreation(input: Omit<CreateSongInput, 'textModelId'>): MusicPriceEstimate {
  const { model, instrumental, lyrics, voiceRef } = input;
  return {
    modelIds: createPriceModels({
      model,
      instrumental,
      hasLyrics: lyrics.trim() !== '',
      hasVoice: Boolean(voiceRef),
    }),
    quotes: buildQuoteRequests(input),
    note: describeRunNote({ page: 'create', model }),
    noteWithoutPrice: true,
  };
}

type RemixWish = Omit<RemixSongInput, 'textModelId' | 'source'> & {
  source: RemixSongInput['source'] | undefined;
};

/** The price of a remix that may still lack its reference. */
export function estimateRemix({ source, ...wish }: RemixWish): MusicPriceEstimate {
  const { mode, keepLyrics, keepVoice } = wish;
  const options = { mode, keepLyrics, keepVoice };
  const instrumental = source?.instrumental ?? false;
  const input = source && { ...wish, source };
  return {
    modelIds: remixPriceModels({ ...options, instrumental }),
    quotes: input ? buildQuoteRequests(input) : null,
    note: describeRunNote({
      page: 'remix',
      ...options,
      sourceInstrumental: instrumental,
      stretch: input ? planRemix(input).includes('stretch') : false,
    }),
    noteWithoutPrice: true,
  };
}
