/*
 * Serves the voices of the speech providers from one module-level value, filled first from a copy
 * in the settings and then replaced by one request to the back end. The first read loads the copy
 * synchronously and starts the request in the background. A non-empty answer replaces the value,
 * is written back to the settings and calls the listeners. An empty or failed answer leaves both
 * the value and the stored copy as they were.
 */
import { errorMessage } from '@/common/errors';
import { groupBy } from '@/common/groupBy';
import { isRecord } from '@/common/isRecord';
import { createListeners } from '@/common/listeners';
import { createLog } from '@/common/log';
import { readJsonSetting, settingsKeys, writeJsonSetting } from '@/common/settings';
import { valueAt } from '@/models/tasks/readFields';
import { AdminApiError, callAdminApi } from '@/platform/adminApi';
import { readIdentitySource } from '@/platform/identity';
import type { CatalogVoice } from './records';

const log = createLog('音色目录');

export type VoiceCatalog = readonly CatalogVoice[] | undefined;

let catalog: VoiceCatalog;
/**
 * Set before the fetch starts and not reset on failure, so a failed fetch is not tried again while
 * this module stays loaded.
 */
let hasStarted = false;
const listeners = createListeners();

const isVoice = (entry: unknown): entry is CatalogVoice =>
  isRecord(entry) && typeof entry.voice_id === 'string' && typeof entry.provider === 'string';

const countByProvider = (voices: readonly CatalogVoice[]) =>
  [...groupBy(voices, voice => voice.provider)].map(([name, own]) => `${name} ${own.length}`).join('，');

/** The mirror never expires: it stands in until this page's own fetch has succeeded. */
function readMirror(): VoiceCatalog {
  const mirror = readJsonSetting(settingsKeys.voiceCatalog, isRecord, {});
  // Bad entries are dropped one by one. Only a `voices` that is no array gives undefined; a list
  // of nothing but bad entries gives an empty array.
  const voices = Array.isArray(mirror.voices) ? mirror.voices.filter(isVoice) : undefined;
  const fetched = new Date(Number(mirror.fetchedAt)).toLocaleString('zh-CN');
  log.info('本机缓存：', voices ? { 上次拉取: fetched, 各档: countByProvider(voices) } : '无');
  return voices;
}

function publish(voices: CatalogVoice[]): void {
  // Assigned before the listeners run, so one that calls getVoiceCatalog gets the new list.
  catalog = voices;
  writeJsonSetting(settingsKeys.voiceCatalog, { fetchedAt: Date.now(), voices });
  listeners.call();
}

async function refresh(): Promise<void> {
  const identity = readIdentitySource();
  log.info(`开始拉取 /api/voices（带身份：${identity ? '是' : '否'}）`);
  try {
    const sent = valueAt(await callAdminApi('GET', '/api/voices', null, identity), 'data.voices');
    // An answer of another shape counts as an empty list and so is not published.
    const voices = Array.isArray(sent) ? sent.filter(isVoice) : [];
    log.info(`拉取成功，共 ${voices.length} 条，各档：`, countByProvider(voices));
    if (voices.length > 0) publish(voices);
  } catch (error) {
    const code = error instanceof AdminApiError ? error.code : undefined;
    log.warn(`拉取失败，沿用${catalog ? '本机缓存' : '内置音色'}：`, { code, message: errorMessage(error) });
  }
}

/** The voices that the back end publishes for all speech providers. The first reader starts the page's one fetch. */
export function getVoiceCatalog(): VoiceCatalog {
  if (!hasStarted) {
    hasStarted = true;
    catalog = readMirror();
    void refresh();
  }
  return catalog;
}

/** Answers how to stop listening. */
export const subscribeVoiceCatalog = listeners.add;
