import { failedAt } from '@/common/errors';
import { isWebAddress } from '@/common/webAddress';
import type { GatewayAccess, OrderKind, OrderPayment } from '@/orders/records';
import type { OrderRun } from '@/orders/run';
import { type AvatarDriver, avatarDriverOf } from '../drivers';
import type { SampleClip, SampleClipInput } from '../records';
import { type LipSyncDeps, orderLipSyncClip } from './lipSyncClip';

export type ClipPhase = 'voice' | 'prepare' | 'render';

interface Spoken {
  imageUrl: string;
  audioUrl: string;
  audioSec: number;
}

export interface DrivenOrder extends Spoken {
  driver: AvatarDriver;
  motion: string;
  resolution?: string;
}

/**
 * The work of the gateway and of this machine for a clip. Orders answer the task's id with the scope of its engine. What
 * an edition can't do is missing.
 */
export interface SampleClipDeps extends LipSyncDeps {
  onPhase?(phase: ClipPhase): void;
  /** Answers the sound's address. A voice that was paid for before is taken again. */
  startTts(script: string, voiceId: string): Promise<string>;
  measureAudioDuration(url: string): Promise<number | undefined>;
  submitInfiniteTalk(payment: ClipPayment, order: Spoken): Promise<string>;
  submitDriven?(payment: ClipPayment, order: DrivenOrder): Promise<string>;
  fitInfiniteTalkImage?(url: string): Promise<string>;
}

/** A task that renders, and how long its voice is. */
export interface OrderedClip {
  taskId: string;
  audioSec: number;
}

export type ClipPayment = OrderPayment<OrderedClip>;
export type ClipOrder = OrderKind<OrderedClip, { url: string; audioSec: number }, SampleClip>;

export interface ClipServices {
  /** Answers the film's address. */
  pollTask(scopedTaskId: string, access: GatewayAccess): Promise<string>;
  /** The upstream deletes its films after a while: answers an address that stays, or a file's where nobody can upload. */
  keepClip(url: string): Promise<string | undefined>;
  measureVideoDuration(url: string): Promise<number | undefined>;
}

/** The film of a clip, which is fetched until it is there. */
export const clipOrder = ({ pollTask, keepClip, measureVideoDuration }: ClipServices): ClipOrder => ({
  name: 'avatars.clip',
  collect: async ({ taskId, audioSec }, access) => ({ url: await pollTask(taskId, access), audioSec }),
  async keep({ url, audioSec }) {
    const kept = await keepClip(url);
    const isHosted = kept !== undefined && isWebAddress(kept);
    const videoUrl = isHosted ? kept : url;
    const videoSec = await measureVideoDuration(videoUrl);
    return {
      videoUrl,
      ...(!isHosted && { isUnhosted: true, ownCopy: kept }),
      ...(videoSec && videoSec > 0 && { videoSec }),
      audioSec,
    };
  },
});

export interface SampleClipRun {
  run: Pick<OrderRun, 'order'>;
  /** The task that the job has ordered already: it is waited for, and nothing is paid again. */
  task?: OrderedClip;
  /** Stores what was ordered, before anybody waits for it. */
  onTask?(task: OrderedClip): Promise<void>;
}

function checkInput({ originKind, originUrl, originSec = 0, script }: SampleClipInput): void {
  if (!script.trim()) throw new Error('还没有试读台词，无法生成底片。');
  if (!isWebAddress(originUrl)) throw new Error('素材地址必须是公网地址（http/https）。请重新选一次素材。');
  if (originKind === 'video' && !(originSec > 0))
    throw new Error('量不出这段视频的时长，无法生成底片。请重新选一次视频。');
}

/** Asked before the voice is paid for. */
function checkDeps({ originKind, driver: id }: SampleClipInput, deps: SampleClipDeps): void {
  if (originKind === 'video') {
    if (!deps.identifyFace || !deps.createLipSync)
      throw new Error('当前环境不支持对口型。请改用「一张照片」建这个数字人。');
    return;
  }
  const driver = avatarDriverOf(id);
  if (driver.engine !== 'infinitetalk' && !deps.submitDriven)
    throw new Error(`当前环境不支持「${driver.label}」。请改用 InfiniteTalk。`);
}

function renderingFailed({ originKind, driver: id }: SampleClipInput): string {
  const driver = avatarDriverOf(id);
  const isNamed = originKind === 'image' && driver.engine !== 'infinitetalk';
  return `${isNamed ? `「${driver.label}」` : ''}生成底片失败`;
}

async function orderFromPortrait(
  { originUrl, driver: id, motion = '', resolution = '' }: SampleClipInput,
  deps: SampleClipDeps,
  voice: Pick<Spoken, 'audioUrl' | 'audioSec'>,
  payment: ClipPayment,
): Promise<string> {
  deps.onPhase?.('render');
  const driver = avatarDriverOf(id);
  const { label, maxAudioSec = Infinity, resolutions = [] } = driver;
  if (voice.audioSec > maxAudioSec) {
    const seconds = voice.audioSec.toFixed(1);
    throw new Error(
      `试读配音时长 ${seconds} 秒，超过「${label}」的上限 ${maxAudioSec} 秒。请缩短试读台词后重试。`,
    );
  }
  if (driver.engine !== 'infinitetalk' && deps.submitDriven) {
    const size = resolutions.includes(resolution) ? resolution : undefined;
    const order = { ...voice, imageUrl: originUrl, driver, motion: motion.trim(), resolution: size };
    return deps.submitDriven(payment, order).catch(cause => {
      throw failedAt(`「${label}」生成底片失败`, cause);
    });
  }
  const imageUrl = (await deps.fitInfiniteTalkImage?.(originUrl).catch(() => originUrl)) ?? originUrl;
  return deps.submitInfiniteTalk(payment, { ...voice, imageUrl }).catch(cause => {
    throw failedAt('生成底片失败', cause);
  });
}

/** Speaks the script and orders the film. Answers as soon as the gateway has accepted it. */
async function orderClip(
  input: SampleClipInput,
  deps: SampleClipDeps,
  payment: ClipPayment,
): Promise<OrderedClip> {
  checkInput(input);
  checkDeps(input, deps);
  deps.onPhase?.('voice');
  const audioUrl = await deps.startTts(input.script.trim(), input.voiceId).catch(cause => {
    throw failedAt('合成试读配音失败', cause);
  });
  const audioSec = (await deps.measureAudioDuration(audioUrl)) ?? 0;
  if (!(audioSec > 0)) throw new Error('量不出试读配音的时长，无法继续。请重试一次。');
  const voice = { audioUrl, audioSec };
  const isFilm = input.originKind === 'video';
  const taskId = await (isFilm ? orderLipSyncClip : orderFromPortrait)(input, deps, voice, payment);
  return { taskId, audioSec };
}

/** A short film in which a digital human reads its script. Fails with a text for the user. */
export async function generateSampleClip(
  input: SampleClipInput,
  deps: SampleClipDeps,
  film: ClipOrder,
  { run, task, onTask }: SampleClipRun,
): Promise<SampleClip> {
  let isOrdering = false;
  try {
    return await run.order(film, {
      wish: 'clip',
      known: task && { taskId: task.taskId, audioSec: task.audioSec },
      async send(payment) {
        isOrdering = true;
        const ordered = await orderClip(input, deps, payment);
        isOrdering = false;
        await payment.accepted(ordered);
        await onTask?.(ordered);
        return undefined;
      },
    });
  } catch (cause) {
    throw isOrdering ? cause : failedAt(renderingFailed(input), cause);
  }
}
