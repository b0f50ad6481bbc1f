import { isRecord } from '@/common/isRecord';
import { isMadeFrom } from '@/generation/results/isMadeFrom';
import type { LipSyncSettings } from '@/models/contract/generationParams';
import { facesLastMs, type LipSyncFace } from '@/models/video/relays/klingLipSync';

export const klingLipSyncModelId = 'kling-advanced-lip-sync';

export type LipSyncStatus = 'idle' | 'identifying' | 'creating' | 'processing' | 'completed' | 'failed';

export const isBusy = (status: LipSyncStatus) =>
  status === 'identifying' || status === 'creating' || status === 'processing';

export interface LipSyncAudio {
  name: string;
  /** Seconds. */
  duration: number;
}

/** The faces that were found in one video, as the video's node keeps them. */
export interface FoundFaces {
  videoUrl: string;
  sessionId: string;
  faces: LipSyncFace[];
  selectedFaceId: string;
  /** The service forgets them after a day. */
  foundAt: number;
}

/** What a node keeps, as long as it shows the same video and the service knows the faces. */
export function knownFaces(kept: unknown, videoUrl: string): FoundFaces | undefined {
  if (!isRecord(kept) || !Array.isArray(kept.faces) || !kept.faces.every(isRecord)) return undefined;
  const isKnown = Date.now() - Number(kept.foundAt) < facesLastMs && isMadeFrom(kept.videoUrl, videoUrl);
  return isKnown ? (kept as unknown as FoundFaces) : undefined;
}

const shortestMs = 2000;

const totalMsOf = (seconds: number) => Math.max(shortestMs, Math.floor(seconds * 1000));

/** The whole sound from the video's start, in place of what was said there. */
export const initialSettings = (audioSeconds: number): LipSyncSettings => ({
  soundStartTime: 0,
  soundEndTime: totalMsOf(audioSeconds),
  soundInsertTime: 0,
  soundVolume: 1,
  originalAudioVolume: 0,
});

export type TimeField = 'soundStartTime' | 'soundEndTime' | 'soundInsertTime';

/** Typed seconds as milliseconds that the field can take. */
export function holdTime(field: TimeField, seconds: number, audioSeconds: number): number {
  const total = totalMsOf(audioSeconds);
  const [min, max] = {
    soundStartTime: [0, total - shortestMs] as const,
    soundEndTime: [shortestMs, total] as const,
    soundInsertTime: [0, Infinity] as const,
  }[field];
  return Math.min(max, Math.max(min, Math.round(seconds * 1000)));
}

export function summarizeLipSync({ soundStartTime, soundEndTime, soundVolume }: LipSyncSettings): string {
  const [start, end] = [soundStartTime, soundEndTime].map(ms => (ms / 1000).toFixed(1));
  return `${start}–${end} 秒 · 音量 ${soundVolume.toFixed(1)}`;
}

export interface LipSyncSituation {
  videoCount: number;
  audioCount: number;
  status: LipSyncStatus;
  /** The model is told a face and a cut; the others find their own. */
  choosesFace: boolean;
  found?: FoundFaces;
  /** Missing until the sound has been measured. */
  settings?: LipSyncSettings;
}

/** Why the task can't run now. */
export function lipSyncLacks({ found, settings, ...task }: LipSyncSituation): string[] {
  if (isBusy(task.status)) return ['对口型任务进行中，请稍候'];
  const lacks = [
    task.videoCount !== 1 && `对口型需恰好 1 个视频节点，当前 ${task.videoCount} 个`,
    task.audioCount !== 1 && `对口型需恰好 1 个音频节点，当前 ${task.audioCount} 个`,
  ].flatMap(lack => lack || []);
  if (lacks.length > 0 || !task.choosesFace) return lacks;
  if (!found) return ['请先识别人脸'];
  if (!settings) return ['还没有读到音频时长，请稍后重试或更换音频'];
  return settings.soundEndTime > settings.soundStartTime ? [] : ['裁剪结束必须晚于裁剪开始'];
}
