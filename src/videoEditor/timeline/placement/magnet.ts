import { sortElements, type TimelineElement } from '../../model/elements';
import type { MediaAsset } from '../../model/media';
import {
  createTrack,
  listTracks,
  mapTrackElements,
  type SceneTracks,
  type TimelineTrack,
} from '../../model/tracks';
import { findCarrier, rememberHolds, spanOf } from './carriers';
import { followBlock, followMain } from './followMain';
import { repackMainTrack } from './mainTrack';
import { displace } from './overlaps';
import { followFilms } from './separatedSound';
import { followSpeech, traceMainClips } from './speech';
import { traceClips } from './stretches';
import { findVoices } from './voices';

export interface MagnetRules {
  linkageEnabled: boolean;
  /** The magnet is on unless this says false. Without it the clips stay where the edit left them, also with gaps. */
  mainTrackMagnetEnabled?: boolean;
  /** The assets tell which films can be heard. */
  mediaAssets?: readonly MediaAsset[];
}

const byId = ({ elements }: TimelineTrack) => new Map(elements.map(element => [element.id, element]));
const elementsOf = (tracks: readonly TimelineTrack[]) => tracks.flatMap(track => track.elements);

/** The overlay elements that each main clip carries. Captions follow their voice instead, if they have one. */
export function collectLinkedAttachments({
  tracks,
  mediaAssets = [],
}: {
  tracks: SceneTracks;
  mediaAssets?: readonly MediaAsset[];
}): Map<string, { elementId: string }[]> {
  const clips = sortElements(tracks.main.elements);
  const attachments = new Map(clips.map(clip => [clip.id, [] as { elementId: string }[]]));
  const voices = findVoices(tracks, mediaAssets);
  for (const element of elementsOf(tracks.overlay)) {
    const clip = voices.has(element.id) ? undefined : findCarrier(clips, element);
    if (clip) attachments.get(clip.id)?.push({ elementId: element.id });
  }
  return attachments;
}

/** A trimmed clip is packed from where it stood: a left edge pulled past its neighbour's start mustn't swap the two. */
function packMain(beforeMain: TimelineTrack, afterMain: TimelineTrack): TimelineTrack {
  const clipsBefore = byId(beforeMain);
  const main = mapTrackElements({
    track: afterMain,
    update: clip => {
      const before = clipsBefore.get(clip.id) ?? clip;
      const isTrimmedAtHead = before.duration !== clip.duration && before.startTime !== clip.startTime;
      return isTrimmedAtHead ? { ...clip, startTime: before.startTime } : clip;
    },
  });
  const beforeStartById = new Map(beforeMain.elements.map(({ id, startTime }) => [id, startTime]));
  return repackMainTrack({ main, beforeStartById });
}

/** Captions whose words were heard in an earlier state of the cut, at the places that the words have now. */
export function followEdits({
  captions,
  heardIn,
  tracks,
  mediaAssets = [],
}: {
  captions: TimelineElement[];
  heardIn: SceneTracks;
  tracks: SceneTracks;
  mediaAssets?: readonly MediaAsset[];
}): TimelineElement[] {
  if (heardIn === tracks) return captions;
  const speaking = { ...createTrack({ id: '', type: 'text' }), elements: captions };
  const voices = findVoices({ ...heardIn, overlay: [speaking] }, mediaAssets);
  const traceMain = traceMainClips(heardIn, tracks);
  const traceSounds = traceClips(elementsOf(heardIn.audio), elementsOf(tracks.audio));
  return captions.flatMap(caption => {
    const voice = voices.get(caption.id);
    const span = spanOf(caption);
    const parts = voice ? traceSounds(span).filter(({ clip }) => clip === voice) : traceMain(span);
    return parts.length > 0 ? followSpeech(caption, parts) : caption;
  });
}

/** After an edit, sound that was separated from its film goes on playing in step with it. */
function followSeparatedSound(beforeTracks: SceneTracks, afterTracks: SceneTracks): SceneTracks {
  const after = listTracks({ tracks: afterTracks });
  const follow = followFilms({ before: listTracks({ tracks: beforeTracks }), edited: after, packed: after });
  const audio = displace(afterTracks.audio, sound => follow(sound) ?? [sound]);
  return audio === afterTracks.audio ? afterTracks : { ...afterTracks, audio };
}

/**
 * After an edit: packs the main track, and lets what lies on its clips follow them. Answers `afterTracks` itself when
 * nothing moves.
 */
export function normalizeMainTrackMagnet({
  beforeTracks,
  afterTracks,
  options,
}: {
  beforeTracks: SceneTracks;
  afterTracks: SceneTracks;
  options: MagnetRules;
}): SceneTracks {
  const { linkageEnabled, mainTrackMagnetEnabled = true, mediaAssets = [] } = options;
  // A locked main track may have gaps from a time without the magnet. They close once it is unlocked.
  const isPacked = mainTrackMagnetEnabled && !afterTracks.main.locked;
  const main = isPacked ? packMain(beforeTracks.main, afterTracks.main) : afterTracks.main;
  if (main === beforeTracks.main && main === afterTracks.main)
    return linkageEnabled ? followSeparatedSound(beforeTracks, afterTracks) : afterTracks;

  const before = listTracks({ tracks: beforeTracks });
  const startsBefore = new Map(elementsOf(before).map(({ id, startTime }) => [id, startTime]));
  const { follow, addGone, isGone, holds } = followMain(
    beforeTracks,
    { main, overlay: afterTracks.overlay },
    linkageEnabled,
  );
  const followAlong = followBlock(beforeTracks.main, afterTracks.main, main);
  const isUntouched = (element: TimelineElement) =>
    startsBefore.get(element.id) === element.startTime || isGone(element);
  const settle = (element: TimelineElement, track: TimelineTrack) =>
    isUntouched(element) ? follow(element, track) : [followAlong(element)];

  const isText = ({ type }: TimelineTrack) => type === 'text';
  const pictures = displace(afterTracks.overlay, (element, track) =>
    isText(track) ? [element] : settle(element, track),
  );

  const followFilm = linkageEnabled
    ? followFilms({ before, edited: listTracks({ tracks: afterTracks }), packed: [...pictures, main] })
    : () => undefined;
  const audio = displace(afterTracks.audio, (sound, track) => followFilm(sound) ?? settle(sound, track));

  const voices = findVoices(beforeTracks, mediaAssets);
  const traceSounds = traceClips(elementsOf(beforeTracks.audio), elementsOf(audio));
  const overlay = displace(addGone(pictures), (element, track) => {
    if (!isText(track)) return [element];
    const voice = isUntouched(element) ? voices.get(element.id) : undefined;
    if (!voice) return settle(element, track);
    const spoken = traceSounds(spanOf(element));
    return followSpeech(
      element,
      spoken.filter(({ clip }) => clip === voice),
    );
  });

  rememberHolds(main, holds);
  const isSame = overlay === afterTracks.overlay && main === afterTracks.main && audio === afterTracks.audio;
  return isSame ? afterTracks : { overlay, main, audio };
}
