import { waveformSourceKey } from '../../media/waveform/waveformSummary';
import { waveformSummaryCache } from '../../media/waveform/waveformSummaryCache';
import type { TimelineElement } from '../../model/elements';
import type { MediaAsset } from '../../model/media';
import { elementSourceSpan } from '../edits/elementPatch';
import { isUnder, overlap } from './holds';
import { isVoice, type Speaker } from './speakers';
import { SHORTEST_SPEECH } from './wholeSounds';

/**
 * Tells whether a speech was laid under a caption. Most effects sound like one, too, but are short, or come from the library. So does
 * sparse music, which is faint beside a voice: that may have been deleted, but is still among the media.
 */
export function findsSpeech(speakers: readonly Speaker[], mediaAssets: readonly MediaAsset[]) {
  const speechOf = ({ id }: MediaAsset) =>
    waveformSummaryCache.speech.get(waveformSourceKey({ kind: 'media', id })) ?? 0;
  const clearest = Math.max(0, ...mediaAssets.map(speechOf));
  const speeches = speakers.flatMap(speaker => {
    const { clip, speech } = speaker;
    const isRecording = clip.type === 'audio' && clip.sourceType === 'upload';
    const isLong = isRecording && elementSourceSpan(clip) >= SHORTEST_SPEECH;
    return isLong && isVoice(speaker) && speech * 3 >= clearest ? clip : [];
  });
  return (caption: TimelineElement): boolean =>
    speeches.some(speech => overlap(speech, caption) * 2 > Math.min(speech.duration, caption.duration));
}

/** Of captions whose speech was deleted, all on the shots where another one has come: that may be shorter. */
export function listOutdated(
  lost: readonly TimelineElement[],
  shots: readonly TimelineElement[],
  isSpokenOver: (caption: TimelineElement) => boolean,
): Set<TimelineElement> {
  const shotOf = (caption: TimelineElement) => shots.find(shot => isUnder(shot, caption));
  const spokenAnew = new Set(lost.filter(isSpokenOver).map(shotOf));
  return new Set(lost.filter(caption => spokenAnew.has(shotOf(caption))));
}
