import { getParloEndpoint } from '@/account/apiConfig';
import { requireGatewayKey } from '@/account/keys/requireGatewayKey';
import { announceBalanceChange } from '@/account/wallet/balance/credits';
import { isAssetReference } from '@/common/assetUrl';
import { makerBase } from '@/models/contract/endpoints';
import { awaitGatewaySpeech, buildGatewayTtsBody, orderGatewaySpeech } from '@/models/speech/gatewaySpeech';
import { isOfOtherAccount, storeTask } from '@/models/tasks/storedTask';
import { hasTaskFailed } from '@/models/tasks/taskFailedError';
import { isEndpointMissing } from '@/models/tasks/taskQuery';
import { failedAt } from '@/models/transport/wrapError';
import { persistMediaBytes } from '@/storage/assets/persistMedia';
import { audioManager } from '@/storage/services';
import type { ComicPage, ComicVoiceoverSettings, ComicVoiceTask } from '../../records';
import { buildVoiceSegments, type VoiceSegment } from '../voiceSegments';
import { joinSounds } from './joinSounds';
import { comicVoiceModels, isComicVoice, normalizeVoiceover } from './voiceModels';

type Spoken = Pick<ComicVoiceTask, 'modelId' | 'voiceId' | 'text'>;

/** What the gateway and the disk do for a page. */
export interface VoiceServices {
  /** Answers the id of the task, which is paid for. */
  order(spoken: Spoken): Promise<string>;
  /** Answers the sound's address. */
  collect(taskId: string, onProgress: (percent: number) => void): Promise<string>;
  read(url: string): Promise<Blob>;
  join(sounds: Blob[]): Promise<Blob>;
  /** Answers the file's address. */
  store(sound: Blob): Promise<string>;
}

function gateway() {
  const apiKey = requireGatewayKey();
  return { apiKey, baseUrl: makerBase(getParloEndpoint()) };
}

const gatewayServices: VoiceServices = {
  async order({ modelId, voiceId, text }) {
    const body = buildGatewayTtsBody({ model: modelId, text, ttsVoiceId: voiceId });
    try {
      return await orderGatewaySpeech({ ...gateway(), body });
    } finally {
      announceBalanceChange();
    }
  },
  collect: (taskId, onProgress) => awaitGatewaySpeech(gateway(), taskId, onProgress),
  read: audioManager.downloadAudioBlob,
  join: joinSounds,
  store: async sound => (await persistMediaBytes(await sound.arrayBuffer(), 'audio', sound.type)).url,
};

/** Results of older tasks may be gone. */
const keptMs = 24 * 60 * 60 * 1000;

const isFor =
  ({ modelId, voiceId, text }: Spoken) =>
  (task: ComicVoiceTask) =>
    task.modelId === modelId && task.voiceId === voiceId && task.text === text && !isOfOtherAccount(task);

interface SpeakOptions {
  /** Hears of all pieces that were ordered and not used yet, before anybody waits for them. Store them at once. */
  onTasks(tasks: ComicVoiceTask[]): void;
  /** Percent of the whole page. */
  onProgress?(percent: number): void;
  services?: VoiceServices;
}

/**
 * Speaks a page and answers the sound's file. Each piece is paid for once: after a failure the others are there for the
 * next attempt.
 */
export async function speakPage(
  page: ComicPage,
  voiceover: ComicVoiceoverSettings = {},
  { onTasks, onProgress = () => {}, services = gatewayServices }: SpeakOptions,
): Promise<string> {
  if (services === gatewayServices) gateway();
  const usual = normalizeVoiceover(voiceover);
  const modelId = voiceover.modelId || usual.modelId;
  if (!comicVoiceModels.some(({ id }) => id === modelId)) throw new Error(`不支持的漫画配音模型：${modelId}`);
  const segments = buildVoiceSegments(page, { ...voiceover, voiceId: usual.voiceId }, isComicVoice);
  const wanted = segments.map(segment => isFor({ ...segment, modelId }));
  let tasks = (page.voiceTasks ?? []).filter(task => wanted.some(isWanted => isWanted(task)));

  const keep = (changed: ComicVoiceTask[]) => {
    tasks = changed;
    onTasks(changed);
  };

  async function speak(segment: VoiceSegment, onPart: (percent: number) => void): Promise<Blob> {
    const { voiceId, text } = segment;
    const spoken = { modelId, voiceId, text };
    let task = tasks.find(isFor(spoken));
    if (!task) {
      task = { ...storeTask(await services.order(spoken)), ...spoken };
      keep([...tasks, task]);
    }
    try {
      return await services.read(await services.collect(task.taskId, onPart));
    } catch (error) {
      const isGone = hasTaskFailed(error) || isEndpointMissing(error) || Date.now() - task.startedAt > keptMs;
      if (isGone) keep(tasks.filter(other => other !== task));
      throw error;
    }
  }

  const at = `第 ${page.pageNo} 页`;
  const sounds: Blob[] = [];
  for (const [index, segment] of segments.entries()) {
    const report = (percent: number) => onProgress((100 * (index + percent / 100)) / segments.length);
    report(0);
    const detail = segments.length > 1 ? `（${segment.label}）` : '';
    const sound = await speak(segment, report).catch((error: unknown) => {
      throw failedAt(`${at}配音生成失败${detail}`, error);
    });
    sounds.push(sound);
  }
  const [only, ...others] = sounds;
  const whole =
    only && others.length === 0
      ? only
      : await services.join(sounds).catch((error: unknown) => {
          throw failedAt(`${at}配音合并失败`, error);
        });
  try {
    const file = await services.store(whole);
    if (!isAssetReference(file)) throw new Error('音频未落盘为 asset:// 引用');
    return file;
  } catch (error) {
    throw failedAt(`${at}配音保存失败`, error);
  }
}
