import { failedAt } from '@/common/errors';
import type { SampleClipInput } from '../records';
import type { ClipPayment, ClipPhase } from './sampleClip';

export interface FoundFaces {
  sessionId: string;
  faces: { faceId: string; faceImageUrl: string }[];
}

export interface LipSyncOrder {
  sessionId: string;
  faceId: string;
  faceImageUrl: string;
  audioUrl: string;
  /** Milliseconds. */
  soundEndTime: number;
}

/** Films that are no longer needed once they are uploaded. */
export interface LocalFilm {
  path: string;
  discard(): Promise<unknown>;
}

export interface LipSyncDeps {
  onPhase?(phase: ClipPhase): void;
  identifyFace?(videoUrl: string): Promise<FoundFaces>;
  createLipSync?(payment: ClipPayment, order: LipSyncOrder): Promise<string>;
  /** Uploads a file of this machine, or bytes. */
  hostMedia?(film: string | Uint8Array): Promise<string>;
  /** A copy of its own: nobody else's file is deleted with it. */
  saveRemote?(url: string): Promise<LocalFilm>;
  loopVideo?(path: string, sourceSec: number, targetSec: number): Promise<LocalFilm>;
  trimSegment?(url: string, endSec: number): Promise<Uint8Array>;
}

/** The lengths that the lip-sync takes at once, in seconds. */
const lipSyncSeconds = { least: 2, most: 58 };
/** A difference that nobody sees. */
const tolerance = 0.5;

type Plan = 'asIs' | 'loop' | 'trim';

/** How a film gets as long as its voice. */
function planClip(sourceSec: number, audioSec: number): Plan {
  if (!(sourceSec > 0)) throw new Error('量不出这段视频的时长，无法准备素材。请换一段视频。');
  const shown = audioSec.toFixed(1);
  const { least, most } = lipSyncSeconds;
  if (audioSec < least)
    throw new Error(`试读配音只有 ${shown} 秒，短于上游下限 ${least} 秒。请把台词写长一点。`);
  if (audioSec > most) throw new Error(`试读配音 ${shown} 秒，超过单段上限 ${most} 秒。请把台词写短一点。`);
  if (Math.abs(sourceSec - audioSec) <= tolerance) return 'asIs';
  return sourceSec < audioSec ? 'loop' : 'trim';
}

const photoInstead = '或改用「一张照片」建这个数字人。';

/** Answers the public address of the film as long as the voice, and leaves no file behind. */
async function prepareFilm(url: string, sourceSec: number, audioSec: number, deps: LipSyncDeps) {
  const plan = planClip(sourceSec, audioSec);
  if (plan === 'asIs') return url;
  const { hostMedia, loopVideo, saveRemote, trimSegment } = deps;
  if (!hostMedia)
    throw new Error('当前环境不支持处理出镜视频（仅桌面端支持）。请改用「一张照片」建这个数字人。');
  if (plan === 'trim') {
    if (!trimSegment)
      throw new Error('当前环境不支持裁剪出镜视频（仅桌面端支持）。请改用「一张照片」建这个数字人。');
    return hostMedia(await trimSegment(url, audioSec));
  }
  if (!loopVideo || !saveRemote)
    throw new Error(
      `当前环境不支持把出镜视频铺长（仅桌面端支持）。请换一段不短于试读台词的视频，${photoInstead}`,
    );
  const source = await saveRemote(url);
  const looped = await loopVideo(source.path, sourceSec, audioSec)
    .catch(cause => {
      throw failedAt('把出镜视频铺长到试读配音长度时失败', cause);
    })
    .finally(() => source.discard().catch(() => {}));
  return hostMedia(looped.path).finally(() => looped.discard().catch(() => {}));
}

async function findFace(videoUrl: string, identify: NonNullable<LipSyncDeps['identifyFace']>) {
  const { sessionId, faces } = await identify(videoUrl);
  const [face] = faces;
  if (!face) throw new Error('这段视频里没认出人脸。请用单人正脸出镜、全程无遮挡的素材。');
  if (faces.length > 1)
    throw new Error(`这段视频里认出了 ${faces.length} 张脸。建数字人请用单人出镜的素材。`);
  return { sessionId, ...face };
}

/** Orders the film in which somebody says the new words. Answers the task's id. */
export async function orderLipSyncClip(
  { originUrl, originSec = 0 }: SampleClipInput,
  deps: LipSyncDeps,
  { audioUrl, audioSec }: { audioUrl: string; audioSec: number },
  payment: ClipPayment,
): Promise<string> {
  const { identifyFace, createLipSync, onPhase } = deps;
  if (!identifyFace || !createLipSync)
    throw new Error('当前环境不支持对口型。请改用「一张照片」建这个数字人。');
  onPhase?.('prepare');
  const film = await prepareFilm(originUrl, originSec, audioSec, deps);
  onPhase?.('render');
  const face = await findFace(film, identifyFace);
  const soundEndTime = Math.max(2000, Math.min(60_000, Math.floor(audioSec * 1000)));
  return createLipSync(payment, { ...face, audioUrl, soundEndTime }).catch(cause => {
    throw failedAt('生成底片失败', cause);
  });
}
