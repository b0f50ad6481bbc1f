/*
 * Splits a video's sound off into an audio element of its own, and reverses that. A flag on the
 * video picks the direction, and the command changes the flag in the same edit that adds or
 * removes the audio element. Neither element stores a link to the other: on the way back, the
 * audio is recognised by the media and timing fields it was given when it was built.
 */
import { withoutProperties } from '../../animation/channels';
import { TracksCommand, type TracksEdit } from '../../core/commands/TracksCommand';
import type {
  ElementDraft,
  ElementRef,
  TimelineElement,
  UploadAudioElement,
  VideoElement,
} from '../../model/elements';
import { generateUUID } from '../../model/ids';
import type { ElementAnimations } from '../../model/keyframes';
import type { MediaAsset } from '../../model/media';
import { elementVolumeDb, isElementMuted } from '../../model/sound';
import { findElement, listElements, type SceneTracks, updateElementInTracks } from '../../model/tracks';
import { applyPlacement, resolveTrackPlacement } from '../placement/placement';
import { removeElements } from './elementRefs';

interface ElementWithAsset {
  element: TimelineElement;
  mediaAsset?: MediaAsset | null;
}

export function isSourceAudioExtracted({ element }: { element: TimelineElement }): boolean {
  // A video without the flag still plays its own sound; just an explicit false means extracted.
  return element.type === 'video' && element.isSourceAudioEnabled === false;
}

/**
 * A missing asset refuses, but an asset whose `hasAudio` is unknown passes.
 */
export function canExtractSourceAudio({ element, mediaAsset }: ElementWithAsset): boolean {
  return (
    element.type === 'video' &&
    element.duration > 0 &&
    mediaAsset?.type === 'video' &&
    mediaAsset.hasAudio !== false
  );
}

/**
 * Taking the sound back needs no asset, so it still works when the media can't be found.
 */
export function canToggleSourceAudio(input: ElementWithAsset): boolean {
  return isSourceAudioExtracted(input) || canExtractSourceAudio(input);
}

export function getSourceAudioToggleLabel(input: { element: TimelineElement }): string {
  return isSourceAudioExtracted(input) ? '恢复音频' : '提取音频';
}

function pickAudioAnimations(animations: ElementAnimations | undefined): ElementAnimations | undefined {
  // The callback picks what to drop, so the volume keyframes alone carry over.
  return withoutProperties(animations, path => path !== 'volume');
}

export function buildExtractedAudioElement({
  sourceElement: element,
}: {
  sourceElement: VideoElement;
}): ElementDraft<UploadAudioElement> {
  const { mediaId, name, startTime, duration, trimStart, trimEnd, sourceDuration, fadeIn, fadeOut, retime } =
    element;
  return {
    type: 'audio',
    sourceType: 'upload',
    mediaId,
    name,
    startTime,
    duration,
    trimStart,
    trimEnd,
    sourceDuration,
    fadeIn,
    fadeOut,
    params: { volume: elementVolumeDb({ element }), muted: isElementMuted({ element }) },
    retime: retime && { rate: retime.rate, maintainPitch: retime.maintainPitch },
    animations: pickAudioAnimations(element.animations),
  };
}

/**
 * Name, fades and volume aren't compared: changes to them don't stop the match, and go with the
 * removed element.
 */
const sharedFields = ['mediaId', 'startTime', 'duration', 'trimStart', 'trimEnd'] as const;

/** Sound that was moved or trimmed since is the user's own, and stays, as does sound on a locked track. */
export function removeExtractedAudioElement({
  tracks,
  sourceElement,
}: {
  tracks: SceneTracks;
  sourceElement: VideoElement;
}): SceneTracks {
  const extracted = listElements({ tracks }).find(
    ({ track, element }) =>
      !track.locked &&
      element.type === 'audio' &&
      element.sourceType === 'upload' &&
      sharedFields.every(field => element[field] === sourceElement[field]),
  );
  // Without a match the tracks come back as they are, and the video's own sound is still switched
  // on.
  return extracted ? removeElements({ tracks, elements: [extracted] }) : tracks;
}

/** Puts a video's sound on an audio track of its own, or takes it back. */
export class ToggleSourceAudioCommand extends TracksCommand {
  constructor(private readonly input: ElementRef) {
    super();
  }

  protected edit(tracks: SceneTracks): TracksEdit | undefined {
    const { trackId, elementId } = this.input;
    const element = findElement({ tracks, trackId, elementId });
    if (element?.type !== 'video') return undefined;
    // Doubles as the flag's new value: extracted now means enabled next.
    const isSourceAudioEnabled = isSourceAudioExtracted({ element });
    const next = isSourceAudioEnabled
      ? removeExtractedAudioElement({ tracks, sourceElement: element })
      : this.extract(tracks, element);
    // When extraction fails, the whole edit is dropped, so the video never loses its sound without
    // an audio element to replace it.
    return (
      next && {
        tracks: updateElementInTracks({
          tracks: next,
          trackId,
          elementId,
          update: () => ({ ...element, isSourceAudioEnabled }),
        }),
      }
    );
  }

  private extract(tracks: SceneTracks, element: VideoElement): SceneTracks | undefined {
    if (!canExtractSourceAudio({ element, mediaAsset: this.editor.media.getAsset({ id: element.mediaId }) }))
      return undefined;
    // The draft has no id, so it gets one before placement.
    const elements = [{ ...buildExtractedAudioElement({ sourceElement: element }), id: generateUUID() }];
    const placementResult = resolveTrackPlacement({
      tracks,
      trackType: 'audio',
      timeSpans: elements,
      strategy: { type: 'firstAvailable' },
    });
    return placementResult ? applyPlacement({ tracks, placementResult, elements })?.updatedTracks : undefined;
  }
}
