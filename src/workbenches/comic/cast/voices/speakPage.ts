import { announceBalanceChange } from '@/account/wallet/balance/credits';
import { isAssetReference } from '@/common/assetUrl';
import { failedAt } from '@/common/errors';
import { awaitGatewaySpeech, buildGatewayTtsBody, orderGatewaySpeech } from '@/models/speech/gatewaySpeech';
import { isOfOtherAccount, storeTask } from '@/models/tasks/storedTask';
import { hasTaskFailed } from '@/models/tasks/taskFailedError';
import type { GatewayAccess, OrderKind, OrderPayment } from '@/orders/records';
import type { OrderRun } from '@/orders/run';
import { persistLibraryMedia, persistMediaBytes } from '@/storage/assets/persistMedia';
import { readAddressBlob } from '@/storage/media/assetBytes';
import type { ComicPage, ComicVoiceoverSettings, ComicVoiceTask } from '../../records';
import { buildVoiceSegments } from '../voiceSegments';
import { joinSounds } from './joinSounds';
import { comicVoiceModels, isComicVoice, normalizeVoiceover } from './voiceModels';

type Spoken = Pick<ComicVoiceTask, 'modelId' | 'voiceId' | 'text'>;

/** The work of the gateway and the disk, which tests replace. */
export interface VoiceServices {
  /** Orders speech, which costs, and answers the task's id. */
  order(spoken: Spoken, payment: OrderPayment): Promise<string>;
  /** Waits for the task and answers the sound's address. */
  collect(taskId: string, access: GatewayAccess, onProgress: (percent: number) => void): Promise<string>;
  /** Stores a sound that lies elsewhere, and answers its file. */
  keep(url: string): Promise<string>;
  read(url: string): Promise<Blob>;
  join(sounds: Blob[]): Promise<Blob>;
  /** Stores the joined sound and answers the file's address. */
  store(sound: Blob): Promise<string>;
}

const gatewayServices: VoiceServices = {
  async order({ modelId, voiceId, text }, payment) {
    const body = buildGatewayTtsBody({ model: modelId, text, ttsVoiceId: voiceId });
    try {
      return await orderGatewaySpeech({ ...payment, body });
    } finally {
      announceBalanceChange();
    }
  },
  collect: (taskId, access, onProgress) => awaitGatewaySpeech(access, taskId, onProgress),
  keep: url => persistLibraryMedia(url, 'audio'),
  read: url => readAddressBlob(url, 'audio/mpeg'),
  join: joinSounds,
  store: async sound => (await persistMediaBytes(await sound.arrayBuffer(), 'audio', sound.type)).url,
};

/** The order of one piece of a page's voice-over. */
export const spokenPiece = (
  { collect, keep } = gatewayServices,
  onProgress: (percent: number) => void = () => {},
): OrderKind<string, string> => ({
  name: 'comic.voice',
  collect: (taskId, access) => collect(taskId, access, onProgress),
  keep,
});

/** How long a task's result can be fetched: those of older tasks may be gone. */
const keptMs = 24 * 60 * 60 * 1000;

const isFor =
  ({ modelId, voiceId, text }: Spoken) =>
  (task: ComicVoiceTask) =>
    task.modelId === modelId &&
    task.voiceId === voiceId &&
    task.text === text &&
    Date.now() - task.startedAt < keptMs &&
    !isOfOtherAccount(task);

interface SpeakOptions {
  orders: OrderRun;
  /** Gets all pieces that were ordered and not used yet. The page stores them, so that nothing is paid for twice. */
  onTasks(tasks: ComicVoiceTask[]): Promise<void>;
  /** Percent of the whole page. */
  onProgress?(percent: number): void;
  services?: VoiceServices;
}

/**
 * Speaks a page and answers the sound's file. Each piece is an order of its own: when one fails, the next attempt
 * reuses the others.
 */
export async function speakPage(
  page: ComicPage,
  voiceover: ComicVoiceoverSettings = {},
  { orders, onTasks, onProgress = () => {}, services = gatewayServices }: SpeakOptions,
): Promise<string> {
  const usual = normalizeVoiceover(voiceover);
  const modelId = voiceover.modelId || usual.modelId;
  if (!comicVoiceModels.some(({ id }) => id === modelId)) throw new Error(`不支持的漫画配音模型：${modelId}`);
  const segments = buildVoiceSegments(page, { ...voiceover, voiceId: usual.voiceId }, isComicVoice);
  const wanted = segments.map(segment => isFor({ ...segment, modelId }));
  let tasks = (page.voiceTasks ?? []).filter(task => wanted.some(isWanted => isWanted(task)));

  function name(changed: ComicVoiceTask[]) {
    tasks = changed;
    return onTasks(changed);
  }

  async function speak(spoken: Spoken, onPart: (percent: number) => void): Promise<string> {
    try {
      return await orders.order(spokenPiece(services, onPart), {
        wish: JSON.stringify([spoken.modelId, spoken.voiceId, spoken.text]),
        known: tasks.find(isFor(spoken))?.taskId,
        async send(payment) {
          const taskId = await services.order(spoken, payment);
          await payment.accepted(taskId);
          await name([...tasks, { ...storeTask(taskId, orders.accountId), ...spoken }]);
          return undefined;
        },
      });
    } catch (error) {
      if (hasTaskFailed(error)) await name(tasks.filter(task => !isFor(spoken)(task)));
      throw error;
    }
  }

  const at = `第 ${page.pageNo} 页`;
  const sounds: string[] = [];
  for (const [index, segment] of segments.entries()) {
    const { voiceId, text, label } = segment;
    const report = (percent: number) => onProgress((100 * (index + percent / 100)) / segments.length);
    report(0);
    const detail = segments.length > 1 ? `（${label}）` : '';
    const sound = await speak({ modelId, voiceId, text }, report).catch((error: unknown) => {
      throw failedAt(`${at}配音生成失败${detail}`, error);
    });
    sounds.push(sound);
  }
  const [only, ...others] = sounds;
  if (only && others.length === 0) return only;
  const whole = await Promise.all(sounds.map(services.read))
    .then(services.join)
    .catch((error: unknown) => {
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
