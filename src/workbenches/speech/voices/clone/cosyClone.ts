import { extensionOf } from '@/common/mediaTypes';
import { toast } from '@/kit/dialogs/toast';
import { cosUploadService } from '@/models/media/uploadService';
import { cosyVoiceProvider } from '@/models/providers/registry';
import type { MadeCosyVoice } from '@/models/speech/cosyVoiceTts';
import { mayBeCharged } from '@/models/transport/failure';
import type { PaidOrder } from '@/models/transport/paidOrder';
import { wishOf } from '@/orders/wishOf';
import { describeSpeechFailure } from '../../failure/describeSpeechFailure';
import { createSpeechDocument } from '../../stores/speechDocument';
import { createSpeechRun } from '../../stores/speechRun';
import { type MadeVoice, madeVoice } from '../voiceOrders';

export type CosyVoiceModel = 'cosyvoice-v3-flash' | 'cosyvoice-v3-plus';

/** A voice speaks only with the model for which it was cloned. */
export const isCloneVoice = (voiceId: string, model: CosyVoiceModel): boolean =>
  voiceId.startsWith(`${model}-`);

/** The name that the user gave the clone; other ids stay as they are. */
export const cloneName = (voiceId: string): string =>
  /^cosyvoice-v3-(?:flash|plus)-(\w+)-\w+$/.exec(voiceId)?.[1] ?? voiceId;

const cosyVoiceId = ({ voice_id, voice }: MadeCosyVoice) => voice_id ?? voice;

export const listCosyClones = (apiKey: string) => cosyVoiceProvider.listVoices(null, apiKey);

/** The service reviews a clone before it may speak. */
export const isReviewed = ({ status = 'OK' }: MadeCosyVoice): boolean => status === 'OK';

/** Whether the clone's sample was refused, for good. */
export const isRefused = ({ status }: MadeCosyVoice): boolean => status === 'UNDEPLOYED';

/** What the user has prepared for the next clone. */
export const cosyCloneDocument = createSpeechDocument({
  page: 'voice-clone',
  initial: () => ({
    file: null as File | null,
    prefix: '',
    language: 'zh',
    step: 'idle' as 'idle' | 'uploading' | 'cloning',
    /** A new voice that nobody has been able to choose yet, and the one that it is to follow. */
    underReview: null as { voiceId: string; insteadOf: string | undefined } | null,
  }),
  fields: {},
});

export const cosyCloneRun = createSpeechRun<MadeVoice>('cosy-clone');

const mostBytes = 10 * 1024 * 1024;
const leastBytes = 1024;
const prefixRule = /^[A-Za-z0-9]\w{0,9}$/;
const types = ['audio/wav', 'audio/mpeg', 'audio/mp4', 'audio/x-m4a'];

/** What is wrong with a file as soon as it is chosen. */
export function checkCosySample({
  name,
  type,
  size,
}: Pick<File, 'name' | 'type' | 'size'>): string | undefined {
  const isAudio = types.includes(type) || ['wav', 'mp3', 'm4a'].includes(extensionOf(name));
  if (!isAudio) return '仅支持 WAV、MP3、M4A 格式的音频文件';
  return size > mostBytes ? '音频文件大小不能超过 10MB（官方限制）' : undefined;
}

/** A prefix that is made of the file's name. */
export function proposePrefix(fileName: string): string {
  const prefix = fileName
    .replace(/\.[^.]*$/, '')
    .replace(/\W/g, '_')
    .toLowerCase()
    .slice(0, 10);
  return /^[a-z0-9]/.test(prefix) ? prefix : `voice${Math.floor(Math.random() * 1000)}`;
}

function checkOrder(apiKey: string, file: File | null, prefix: string): string | undefined {
  if (!apiKey) return '请先配置 API Key';
  if (!file) return '请先选择音频文件';
  if (!prefix) return '请输入音色前缀';
  if (!prefixRule.test(prefix)) {
    return '前缀必须以字母或数字开头，只能包含字母、数字、下划线，不超过10个字符，且不能全是下划线';
  }
  if (file.size < leastBytes) return `音频文件太小，可能已损坏\n\n当前文件: ${file.size} 字节`;
  return checkCosySample(file);
}

async function enroll(model: CosyVoiceModel, apiKey: string, file: File, order: PaidOrder): Promise<string> {
  const { prefix, language } = cosyCloneDocument.read();
  const known = new Set((await listCosyClones(apiKey)).map(cosyVoiceId));
  cosyCloneDocument.change({ step: 'uploading' });
  const { url } = await cosUploadService.uploadFile(file);
  cosyCloneDocument.change({ step: 'cloning' });
  try {
    return await cosyVoiceProvider.cloneVoice(prefix, url, apiKey, model, [language], order);
  } catch (error) {
    if (!mayBeCharged(error)) throw error;
    // The voice may have been made all the same. Asking is free; making it again is not.
    const listed = await listCosyClones(apiKey).catch(() => []);
    const voiceId = listed
      .map(cosyVoiceId)
      .find(id => id.startsWith(`${model}-${prefix}-`) && !known.has(id));
    if (!voiceId) throw error;
    return voiceId;
  }
}

/** Clones the chosen file for one model. */
export async function cloneCosyVoice(
  model: CosyVoiceModel,
  apiKey: string,
  selectedVoice: string | undefined,
): Promise<void> {
  const { file, prefix } = cosyCloneDocument.read();
  const problem = checkOrder(apiKey, file, prefix.trim());
  if (problem || !file) {
    cosyCloneRun.fail(problem ?? '');
    return;
  }
  await cosyCloneRun.start(
    async orders => {
      const made = await orders.order(madeVoice, {
        wish: wishOf([model, prefix, file.name, file.size, file.lastModified]),
        send: async ({ order }) => ({ voiceId: await enroll(model, apiKey, file, order) }),
      });
      const underReview = { voiceId: made.voiceId, insteadOf: selectedVoice };
      cosyCloneDocument.change({ file: null, prefix: '', underReview });
      toast.success(`声音复刻成功，审核通过后即可使用\n音色 ID: ${made.voiceId}`, 5000);
      return made;
    },
    error =>
      describeSpeechFailure(error, 'clone', { page: 'voice-clone', action: 'clone', modelId: 'cosyvoice' }),
    { isOwnKey: true },
  );
  cosyCloneDocument.change({ step: 'idle' });
}
