import { type AudibleElement, isAudibleElement } from '../../model/elements';
import type { MediaAsset } from '../../model/media';
import { elementHasSound, elementVolumeDb, isElementMuted } from '../../model/sound';
import { mediaTimeToSeconds } from '../../model/time';
import { listElements, type SceneTracks } from '../../model/tracks';

/** An element that is heard, for playback and for the mix alike. Times are in seconds. */
export interface PlaybackClip {
  timelineElement: AudibleElement;
  /** Clips with one key read the same sound. */
  sourceKey: string;
  /** A media asset's file, or a library sound: decoded already, or its address. */
  origin: Blob | AudioBuffer | string;
  startTime: number;
  duration: number;
  trimStart: number;
}

export interface SoundingTimeline {
  tracks: SceneTracks;
  mediaAssets: readonly MediaAsset[];
}

/** Muted tracks and elements are left out, and so is a film whose sound stands on an element of its own. */
export function buildPlaybackClips({ tracks, mediaAssets }: SoundingTimeline): PlaybackClip[] {
  return listElements({ tracks }).flatMap(({ track, element }) => {
    if (track.muted || element.duration <= 0 || !isAudibleElement(element)) return [];
    if (isElementMuted({ element }) || !elementHasSound({ element, mediaAssets })) return [];
    const source = sourceOf(element, mediaAssets);
    if (!source) return [];
    return {
      ...source,
      timelineElement: element,
      startTime: mediaTimeToSeconds({ time: element.startTime }),
      duration: mediaTimeToSeconds({ time: element.duration }),
      trimStart: mediaTimeToSeconds({ time: element.trimStart }),
    };
  });
}

function sourceOf(element: AudibleElement, mediaAssets: readonly MediaAsset[]) {
  if (element.type === 'audio' && element.sourceType === 'library') {
    return { sourceKey: `library:${element.sourceUrl}`, origin: element.buffer ?? element.sourceUrl };
  }
  const asset = mediaAssets.find(({ id }) => id === element.mediaId);
  return asset && { sourceKey: `media:${asset.id}`, origin: asset.file };
}

/** The same for two lists that sound the same, whatever else was edited. */
export function soundSignature(clips: readonly PlaybackClip[]): string {
  return JSON.stringify(
    clips.map(({ sourceKey, startTime, duration, trimStart, timelineElement: element }) => [
      [sourceKey, startTime, duration, trimStart, element.retime],
      [elementVolumeDb({ element }), element.animations?.volume, element.fadeIn, element.fadeOut],
    ]),
  );
}
