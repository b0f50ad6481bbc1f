import { concatLimits } from '@/common/bridge/mediaOpsApi';
import type { AudioConcatClip } from '../../mediaTasks/records';

type Clips = readonly AudioConcatClip[];

/** Adds clips at the end, as many as there is room for, and answers a notice on the rest. */
export function addClips(clips: Clips, added: Clips): { clips: Clips; notice: string } {
  const all = [...clips, ...added];
  const dropped = all.length - concatLimits.maxClips;
  return {
    clips: all.slice(0, concatLimits.maxClips),
    notice: dropped > 0 ? `最多 ${concatLimits.maxClips} 段，已忽略多出的 ${dropped} 段` : '',
  };
}

export function moveClip(clips: Clips, from: number, to: number): Clips {
  const clip = clips[from];
  if (!clip || from === to || !clips[to]) return clips;
  return clips.filter(other => other !== clip).toSpliced(to, 0, clip);
}
