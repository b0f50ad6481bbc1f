/** The facts of a video in which somebody speaks to the camera; 0 where one is unknown. */
export interface PresenterVideoFacts {
  durationSec: number;
  bytes: number;
  width: number;
  height: number;
}

const shortestSeconds = 2;
const longestSeconds = 60;
const largestBytes = 104_857_600;
const smallestEdge = 512;
const largestEdge = 2160;

/** Why the lip-sync service wouldn't take a video of this length; nothing when it would, or when the length is unknown. */
export function checkPresenterVideoLength(seconds: number): string | undefined {
  if (!(seconds > 0) || (seconds >= shortestSeconds && seconds <= longestSeconds)) return undefined;
  const shown = Math.round(seconds * 10) / 10;
  return `这段视频长 ${shown} 秒，出镜视频需要在 ${shortestSeconds}~${longestSeconds} 秒之间，请换一段或先裁剪。`;
}

/** Why a presenter video can't be used; asked before it is uploaded. */
export function checkPresenterVideo({
  durationSec,
  bytes,
  width,
  height,
}: PresenterVideoFacts): string | undefined {
  const badLength = checkPresenterVideoLength(durationSec);
  if (badLength) return badLength;
  // A video that is shorter than the voice is repeated, for up to a minute.
  if (durationSec > 0 && bytes > 0 && (bytes / durationSec) * longestSeconds > largestBytes)
    return '这段视频码率偏高，循环到 60 秒会超过上游 100MB 的上限，请压一下再传。';
  const shorter = Math.min(width, height);
  if (shorter > 0 && (shorter < smallestEdge || Math.max(width, height) > largestEdge))
    return `这段视频是 ${width}×${height}，超出了上游接受的范围（每条边都要在 512~2160 像素之间）。请换一段，或先压缩一下。`;
  return undefined;
}
