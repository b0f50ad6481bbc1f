import { EDITOR_DEFAULTS } from './defaults';
import { type AudibleElement, isAudibleElement, type TimelineElement } from './elements';
import type { MediaAsset } from './media';
import { clamp } from './numbers';
import { readNumberParam } from './params';
import { type MediaTime, ZERO_TIME } from './time';
import { listElements, type SceneTracks } from './tracks';

/** The range of the volume controls. Its lower end is silence. */
export const VOLUME_DB_MIN = -60;
export const VOLUME_DB_MAX = 20;

export function amplitudeToDb({ amplitude }: { amplitude: number }): number {
  return amplitude > 0 ? 20 * Math.log10(amplitude) : Number.NEGATIVE_INFINITY;
}

export function dbToAmplitude(db: number): number {
  return db <= VOLUME_DB_MIN ? 0 : 10 ** (db / 20);
}

/** How high a level is drawn, from 0 to 1. Squared, so that quiet noise stays low and loud passages differ. */
export function amplitudeToMeterFraction(outputAmplitude: number): number {
  return clamp(1 - amplitudeToDb({ amplitude: outputAmplitude }) / VOLUME_DB_MIN, 0, 1) ** 2;
}

/** The stored volume, whatever keyframes make of it. */
export function elementVolumeDb(element: Pick<TimelineElement, 'params'>): number {
  return readNumberParam(element.params, 'volume', EDITOR_DEFAULTS.element.volume);
}

/** What waits for a new shot is silent, too. */
export function isElementMuted({ params, waiting }: Pick<TimelineElement, 'params' | 'waiting'>): boolean {
  return params.muted === true || waiting?.isOff === true;
}

export type FadeSide = 'fadeIn' | 'fadeOut';

export function elementFades(element: Pick<AudibleElement, FadeSide>): Record<FadeSide, MediaTime> {
  return { fadeIn: element.fadeIn ?? ZERO_TIME, fadeOut: element.fadeOut ?? ZERO_TIME };
}

/** Fades that would overlap share the duration by their lengths. */
export function shareFades({
  fadeIn,
  fadeOut,
  duration,
}: Record<FadeSide | 'duration', MediaTime>): Record<FadeSide, MediaTime> {
  if (fadeIn + fadeOut <= duration) return { fadeIn, fadeOut };
  const share = Math.round((fadeIn * duration) / (fadeIn + fadeOut));
  return { fadeIn: share, fadeOut: duration - share };
}

/** A fade of no length is removed. */
export function buildFadePatch(side: FadeSide, duration: MediaTime): Pick<AudibleElement, FadeSide> {
  return { [side]: duration > 0 ? duration : undefined };
}

/** Whether an element has sound to give, muted or not. */
export function elementHasSound(element: TimelineElement, mediaAssets: readonly MediaAsset[]): boolean {
  if (!isAudibleElement(element)) return false;
  if (element.type === 'audio' && element.sourceType === 'library') return true;
  if (element.type === 'video' && element.isSourceAudioEnabled === false) return false;
  const asset = mediaAssets.find(({ id }) => id === element.mediaId);
  return asset !== undefined && asset.hasAudio !== false;
}

/** Whether a mix of the timeline would hold anything. */
export function timelineHasAudio({
  tracks,
  mediaAssets,
}: {
  tracks: SceneTracks;
  mediaAssets: readonly MediaAsset[];
}): boolean {
  return listElements(tracks).some(
    ({ track, element }) => !track.muted && !isElementMuted(element) && elementHasSound(element, mediaAssets),
  );
}
