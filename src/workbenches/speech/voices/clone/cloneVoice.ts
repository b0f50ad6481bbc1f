import { blobToDataUrl } from '@/common/blobToDataUrl';
import { sha256Hex } from '@/common/contentHash';
import { errorMessage } from '@/common/errors';
import { createLog } from '@/common/log';
import { toast } from '@/kit/dialogs/toast';
import { qwenTTSProvider } from '@/models/providers/registry';
import { mayBeCharged } from '@/models/transport/failure';
import type { PaidOrder } from '@/models/transport/paidOrder';
import type { OrderRun } from '@/orders/run';
import { wishOf } from '@/orders/wishOf';
import { readAccountId } from '@/platform/identity';
import { persistMediaBytes } from '@/storage/assets/persistMedia';
import { addMyVoice } from '@/storage/voices/myVoices';
import { voiceRoleService } from '@/storage/voices/voiceRoles';
import { describeSpeechFailure } from '../../failure/describeSpeechFailure';
import { createSpeechRun } from '../../stores/speechRun';
import { voiceLanguage } from '../languages';
import { newVoiceName } from '../names';
import { type CloneSource, cloneDocument, forgetRecording } from '../sample/cloneSource';
import { madeVoice } from '../voiceOrders';
import { preferredNameOf, prepareSample } from './sampleRules';

const log = createLog('voices');

/** The service that clones, by which cloned voices are also listed and deleted. */
const enrollmentModel = 'qwen-voice-enrollment';

interface ClonedVoice {
  voiceId: string;
  /** The recording that the voice was made of. */
  sample: Blob;
}

/** The clone under way, and the voice that came of the last one. */
export const cloneRun = createSpeechRun<ClonedVoice>('voice-clone');

/** Orders of which nobody knows whether they were carried out, by their sample. */
const unsureNames = new WeakMap<Blob, string>();

async function findVoice(name: string, apiKey: string): Promise<string | undefined> {
  const voices = await qwenTTSProvider.listVoices(enrollmentModel, apiKey);
  return voices.find(({ voice }) => voice.includes(name))?.voice;
}

/** Clones once: a voice that was made although its answer got lost is found by its name. */
async function enroll(
  { blob, fileName }: CloneSource,
  sample: Blob,
  apiKey: string,
  order: PaidOrder,
): Promise<string> {
  const earlier = unsureNames.get(blob);
  const made = earlier && (await findVoice(earlier, apiKey));
  unsureNames.delete(blob);
  if (made) return made;
  const name = preferredNameOf(fileName, Date.now());
  const language = cloneDocument.read().language;
  try {
    return await qwenTTSProvider.cloneVoice(await blobToDataUrl(sample), name, apiKey, { language, order });
  } catch (error) {
    if (!mayBeCharged(error)) throw error;
    unsureNames.set(blob, name);
    const found = await findVoice(name, apiKey).catch(() => undefined);
    if (!found) throw error;
    unsureNames.delete(blob);
    return found;
  }
}

/** For what follows a voice that exists and is paid for: it may fail, and the voice stays. */
async function orLog<Result>(
  what: string,
  work: () => Result | Promise<Result>,
): Promise<Result | undefined> {
  try {
    return await work();
  } catch (error) {
    log.warn(what, errorMessage(error));
    return undefined;
  }
}

const storeSample = async (sample: Blob) =>
  (await persistMediaBytes(await sample.arrayBuffer(), 'audio', sample.type)).url;

async function make(source: CloneSource, apiKey: string, orders: OrderRun): Promise<ClonedVoice> {
  const { denoise, language } = cloneDocument.read();
  const accountId = readAccountId();
  const sample = await prepareSample(source, denoise);
  const { voiceId } = await orders.order(madeVoice, {
    wish: wishOf([await sha256Hex(source.blob), denoise, language]),
    send: async ({ order }) => ({ voiceId: await enroll(source, sample, apiKey, order) }),
  });
  // The account that has ordered the voice gets it from the book, for the same sample.
  if (readAccountId() !== accountId) throw new Error('账号已变，请重新登录');
  const audioUrl = await orLog('参考音频保存失败', () => storeSample(sample));
  const createdAt = Date.now();
  const name = newVoiceName();
  await orLog('音色角色保存失败', () =>
    voiceRoleService.createOrUpdateVoiceRole({
      voiceId,
      roleName: name,
      createdAt,
      ...(audioUrl && { referenceAudioUrl: audioUrl }),
    }),
  );
  await orLog('我的音色保存失败', () =>
    addMyVoice({
      id: voiceId,
      name,
      description: `声音复刻 · ${language}`,
      provider: 'qwen',
      createdAt,
      ...(audioUrl && { previewUrl: audioUrl }),
    }),
  );
  // Another voice may have been recorded meanwhile.
  if (cloneDocument.read().source?.blob === source.blob) {
    void forgetRecording();
    cloneDocument.change({ agreed: false, shownVoice: voiceId });
  }
  toast.success(`音色复刻成功\n音色ID: ${voiceId}`, 5000);
  return { voiceId, sample: source.blob };
}

/** Answers the new voice; nothing when it failed, which the run tells. */
export async function cloneVoice(source: CloneSource, apiKey: string): Promise<string | undefined> {
  const startedAt = Date.now();
  const { label } = voiceLanguage(cloneDocument.read().language);
  await cloneRun.start(
    orders => make(source, apiKey, orders),
    error =>
      describeSpeechFailure(error, 'clone', {
        page: 'voice-clone',
        action: 'clone',
        modelId: 'qwen',
        params: [`语种：${label}`],
        startedAt,
      }),
    { isOwnKey: true },
  );
  return cloneRun.read().result?.voiceId;
}
