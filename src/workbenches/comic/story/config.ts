import { useStore } from 'zustand';
import { createStore } from 'zustand/vanilla';
import { isRecord } from '@/common/isRecord';
import { createLog } from '@/common/log';
import { readJsonSetting, settingsKeys, writeJsonSetting } from '@/common/settings';
import { publicAdminApi } from '@/platform/adminApi';

/** The account site's settings for comics. Its lists are read row by row: see `resolveComicPromptSet`. */
export interface ComicConfig {
  prompt_set?: { version?: string | number; blocks?: unknown };
  models?: unknown;
  styles?: unknown;
  tutorial_url?: string;
  image_concurrency?: number | null;
  fetched_at?: number;
}

const log = createLog('comicConfig');
const freshMs = 10 * 60_000;

interface Cached {
  payload: ComicConfig;
  cachedAt: number;
}

const isCached = (value: unknown): value is Cached => isRecord(value) && isRecord(value.payload);

/** The settings fetched since the studio's start, and those stored by an earlier one. */
export const comicConfigs = createStore<{ served?: ComicConfig; cached?: ComicConfig }>(() => ({
  cached: readJsonSetting<Cached | undefined>(settingsKeys.comicConfig, isCached, undefined)?.payload,
}));

const latest = ({ served, cached } = comicConfigs.getState()) => served ?? cached;

/** The settings as they were fetched last; nothing before the first time. */
export const readCachedComicConfig = (): ComicConfig | undefined => latest();

export const useComicConfig = (): ComicConfig | undefined => useStore(comicConfigs, latest);

function readAnswer(answer: unknown): ComicConfig {
  const { prompt_set, models, styles, tutorial_url, image_concurrency } = isRecord(answer) ? answer : {};
  return {
    ...(isRecord(prompt_set) && { prompt_set }),
    models,
    styles,
    ...(typeof tutorial_url === 'string' && { tutorial_url }),
    image_concurrency: typeof image_concurrency === 'number' ? image_concurrency : null,
    fetched_at: Date.now(),
  };
}

/**
 * Asks the site for its settings, unless it was asked a moment ago. Never fails: without an answer, the last settings
 * hold.
 */
export async function fetchComicConfig({ forceRefresh = false } = {}): Promise<ComicConfig> {
  const known = latest();
  if (known && !forceRefresh && Date.now() - (known.fetched_at ?? 0) < freshMs) return known;
  try {
    const served = readAnswer(await publicAdminApi('GET', '/api/comic/config', null, { timeoutMs: 8000 }));
    comicConfigs.setState({ served });
    writeJsonSetting(settingsKeys.comicConfig, { payload: served, cachedAt: Date.now() } satisfies Cached);
    return served;
  } catch (error) {
    log.warn('拉取失败，沿用缓存或内置默认：', error);
    return known ?? {};
  }
}
