/*
 * Holds the rules for a list of films to be joined: reordering behind a fixed first clip, and the
 * texts that tell why joining is refused, where an empty string means no objection.
 */
import { mergeLimits } from '@/common/bridge/mediaOpsApi';

export interface JoinClip {
  id: string;
  name: string;
  /** The first clip is the node's own film, and has none. */
  file?: File;
}

/** The first clip stays where it is. */
export function moveJoinClip<Clip>(clips: readonly Clip[], index: number, delta: number): Clip[] {
  const moved = [...clips];
  const target = index + delta;
  // Both places must pass, so nothing can leave place 0 or enter it; a refused move still answers
  // a fresh copy.
  const isMovable = (place: number) => place >= 1 && place < clips.length;
  const [one, other] = [clips[index], clips[target]];
  if (!isMovable(index) || !isMovable(target) || !one || !other) return moved;
  moved[index] = other;
  moved[target] = one;
  return moved;
}

export function mergeDisabledReason(count: number, isBusy: boolean): string {
  if (isBusy) return '视频正在拼接中';
  return count < 2 ? '请至少添加一个本地视频片段' : '';
}

const mebibyte = 1024 * 1024;

export const sizeText = (bytes: number): string =>
  bytes >= mebibyte && bytes % mebibyte === 0 ? `${bytes / mebibyte} MB` : `${bytes} B`;

export function joinLimitMessage(sizes: readonly number[]): string {
  const { maxClips, maxTotalBytes } = mergeLimits;
  if (sizes.length > maxClips) return `最多支持 ${maxClips} 段视频`;
  const total = sizes.reduce((sum, size) => sum + size, 0);
  // A sum that is NaN or past the safe integers is refused as too large.
  return total > maxTotalBytes || !Number.isSafeInteger(total)
    ? `视频总大小不能超过 ${sizeText(maxTotalBytes)}`
    : '';
}
