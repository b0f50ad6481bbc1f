import { create } from 'zustand';
import { readSetting, settingsKeys, writeSetting } from '@/common/settings';

/** The one medium of the plaza that plays. */
let playing: HTMLMediaElement | undefined;

/** Before a medium plays: whatever played before stops. */
export function claimMediaPlayback(medium: HTMLMediaElement): void {
  if (playing !== medium) playing?.pause();
  playing = medium;
}

export function releaseMediaPlayback(medium: HTMLMediaElement): void {
  if (playing === medium) playing = undefined;
}

/** Whether previews are silent. One choice for all of them. */
export const usePreviewMuted = create(() => readSetting(settingsKeys.plazaMuted) !== '0');

export function togglePreviewMuted(): void {
  const isMuted = !usePreviewMuted.getState();
  writeSetting(settingsKeys.plazaMuted, isMuted ? '1' : '0');
  usePreviewMuted.setState(isMuted, true);
}
