import { TracksCommand, type TracksEdit } from '../../core/commands/TracksCommand';
import {
  type AudibleElement,
  type ElementPatch,
  type ElementRef,
  isAudibleElement,
  type TimelineElement,
} from '../../model/elements';
import { clampRetimeRate, clipTimeToSourceTime, sourceSpanToClipTime } from '../../model/retime';
import { type MediaTime, toMediaTime } from '../../model/time';
import { mapTrackElements, mapTracks, type SceneTracks } from '../../model/tracks';
import { pushApart } from '../placement/overlaps';
import { groupByTrackId } from './elementRefs';
import { followSpeed } from './followLength';

export interface ElementUpdate extends ElementRef {
  patch: ElementPatch;
}

/** The whole length of the source from which an element plays. */
export function elementSourceSpan(element: AudibleElement): MediaTime {
  const { sourceDuration, trimStart, trimEnd, duration, retime } = element;
  return (
    sourceDuration ??
    trimStart + toMediaTime({ time: clipTimeToSourceTime({ clipTime: duration, retime }) }) + trimEnd
  );
}

/** At another speed the same stretch of the source takes another time. */
function applyRetime(patched: AudibleElement, before: AudibleElement): AudibleElement {
  const retime = patched.retime && { ...patched.retime, rate: clampRetimeRate(patched.retime) };
  const sourceSpan = Math.max(0, elementSourceSpan(before) - patched.trimStart - patched.trimEnd);
  const duration = toMediaTime({ time: sourceSpanToClipTime({ sourceSpan, retime }) });
  return { ...patched, ...followSpeed(patched, duration), retime, duration };
}

/** Params are merged key by key. Any other field that the patch has, even as undefined, replaces the element's. */
export function applyElementPatch({
  element,
  patch,
}: {
  element: TimelineElement;
  patch: ElementPatch;
}): TimelineElement {
  const patched = {
    ...element,
    ...patch,
    params: patch.params ? { ...element.params, ...patch.params } : element.params,
  };
  return 'retime' in patch && isAudibleElement(patched) && isAudibleElement(element)
    ? applyRetime(patched, element)
    : patched;
}

export class UpdateElementsCommand extends TracksCommand<{ updates: readonly ElementUpdate[] }> {
  protected edit(tracks: SceneTracks): TracksEdit {
    const updatesByTrack = groupByTrackId(this.input.updates);
    const packedTrack = this.editor.command.magnetOptions.mainTrackMagnetEnabled ? tracks.main : null;
    return {
      tracks: mapTracks(tracks, track => {
        const updates = updatesByTrack.get(track.id);
        if (!updates) return track;
        const elements = new Map(track.elements.map(element => [element.id, element]));
        for (const { elementId, patch } of updates) {
          const element = elements.get(elementId);
          if (element) elements.set(elementId, applyElementPatch({ element, patch }));
        }
        const next = mapTrackElements(track, element => elements.get(element.id) ?? element);
        // Gestures keep within the room that there is, but a slowed clip grows by itself.
        const mayHaveGrown = track !== packedTrack && updates.some(({ patch }) => 'retime' in patch);
        return mayHaveGrown ? pushApart(next) : next;
      }),
    };
  }
}
