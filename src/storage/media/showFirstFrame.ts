import type { SyntheticEvent } from 'react';

/** Moves a video a little, since some stay blank until they have been moved. */
export function showFirstFrame({ currentTarget: video }: SyntheticEvent<HTMLVideoElement>): void {
  if (video.currentTime === 0) video.currentTime = Math.min(0.1, video.duration);
}
