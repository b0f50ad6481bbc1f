import { groupBy } from '@/common/groupBy';
import { waveformSourceKey } from '../../media/waveform/waveformSummary';
import { waveformSummaryCache } from '../../media/waveform/waveformSummaryCache';
import { isSpokenCaption } from '../../model/captions';
import { type Hold, sortElements, type TimelineElement } from '../../model/elements';
import type { MediaAsset } from '../../model/media';
import { mapTrackElements, mapTracks, type SceneTracks } from '../../model/tracks';
import { elementSourceSpan } from '../edits/elementPatch';
import { isUnspoken } from './findHolds';
import { groupTakes, overlap, type Takes, takeOf, voicesOf } from './holds';
import { isOverCuts } from './overCuts';
import { isVoice, type Speaker } from './speakers';
import { SHORTEST_SPEECH } from './wholeSounds';

/**
 * Finds the speech that was laid under a caption. Most effects sound like one, too, but are shorter than what is said, or come from
 * the library. So does sparse music, which is faint beside a voice: that may have been deleted, but is still among the media.
 */
export function findSpeechUnder(
  caption: TimelineElement,
  speakers: readonly Speaker[],
  mediaAssets: readonly MediaAsset[],
): TimelineElement | undefined {
  const speechOf = (mediaId: string) =>
    waveformSummaryCache.speech.get(waveformSourceKey({ kind: 'media', id: mediaId })) ?? 0;
  const clearest = Math.max(0, ...mediaAssets.map(({ id }) => speechOf(id)));
  const speeches = speakers.flatMap(speaker => {
    const { clip } = speaker;
    const isRecording = clip.type === 'audio' && clip.sourceType === 'upload';
    return isRecording && isVoice(speaker) && speechOf(clip.mediaId) * 3 >= clearest ? clip : [];
  });
  return speeches.find(speech => {
    const isLong = elementSourceSpan(speech) >= SHORTEST_SPEECH;
    const heard = isLong ? Math.min(speech.duration, caption.duration) : caption.duration;
    return overlap(speech, caption) * 2 > heard;
  });
}

/** Whether a sound was laid over pictures that were deleted before it, and is only heard over those behind them. */
function hasLostPictures({ take, laid, length }: Hold, gaps: readonly TimelineElement[]): boolean {
  const lost = gaps.filter(gap => (laid ? laid.shots.includes(gap.id) : takeOf(gap) === take));
  // The places of neighbours that went together all last from the beginning of the first.
  const lengths = lost.map(({ duration, trimStart }) => duration + Math.min(0, trimStart));
  return lengths.reduce((sum, each) => sum + each, 0) > length * 0.8;
}

/** What a deleted sound said stays written where it was until another one speaks there, unless its picture goes, too. */
export const leavesWords = (hold: Hold | undefined, shots: Takes, gaps: readonly TimelineElement[]) =>
  !hold || (isOverCuts(hold) ? !hasLostPictures(hold, gaps) : shots.has(hold.take));

/**
 * Of captions whose speech was deleted, all that it said for the shots where another one has come: that may be shorter. What it said
 * over less than half of a shot was for the one before. One that is heard over most of what was deleted, in one recording or several,
 * has replaced it as a whole, also where it ends sooner.
 */
export function listOutdated(
  lost: readonly TimelineElement[],
  shots: readonly TimelineElement[],
  speechOf: (caption: TimelineElement) => string | undefined,
  findSpeech: (caption: TimelineElement) => TimelineElement | undefined,
): Set<TimelineElement> {
  const parts = [...groupBy(lost, speechOf).values()].flatMap(said => {
    const spokenOn = (shot: TimelineElement) =>
      said.reduce((sum, caption) => sum + Math.max(0, overlap(shot, caption)), 0);
    const itsShots = sortElements(shots.filter(shot => spokenOn(shot) * 2 > shot.duration));
    const shotOf = ({ startTime, duration }: TimelineElement) =>
      itsShots.findLast(shot => shot.startTime <= startTime + duration / 3);
    return [...groupBy(said, shotOf).values()].map(captions => ({
      captions,
      speeches: new Set(captions.flatMap(caption => findSpeech(caption) ?? [])),
    }));
  });
  const heard = parts.flatMap(({ speeches }) => [...speeches]);
  const isReplaced = heard.some(speech => heard.filter(other => other === speech).length * 2 > parts.length);
  return new Set(
    parts.flatMap(({ captions, speeches }) => (isReplaced || speeches.size > 0 ? captions : [])),
  );
}

/** Lines are broken anew when a caption's style changes. */
const lettersOf = ({ params }: TimelineElement) => String(params.content).replace(/\s/g, '');

/** Words that are typed into a caption once its speech is gone are for the next one, and stay when that comes. */
export function keepTyped(before: SceneTracks, after: SceneTracks): SceneTracks {
  const earlier = new Map(before.overlay.flatMap(({ elements }) => elements.map(text => [text.id, text])));
  function isTyped(text: TimelineElement): boolean {
    const old = earlier.get(text.id);
    if (!old || old === text || !isSpokenCaption(text) || lettersOf(old) === lettersOf(text)) return false;
    return Boolean(isUnspoken(text, groupTakes(voicesOf(after))));
  }
  return mapTracks(after, track =>
    mapTrackElements(track, text =>
      text.type === 'text' && isTyped(text) ? { ...text, isHandwritten: true } : text,
    ),
  );
}
