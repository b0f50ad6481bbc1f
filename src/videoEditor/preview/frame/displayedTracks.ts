import type { EditorCore } from '../../core/EditorCore';
import { useCropTargetStore } from '../../core/stores/cropTargetStore';
import type { ElementRef } from '../../model/elements';
import { type SceneTracks, updateElementInTracks } from '../../model/tracks';

let uncropped: { tracks: SceneTracks; target: ElementRef; result: SceneTracks } | undefined;

/**
 * The tracks as the preview shows them: with a live gesture, and the clip that is being cropped whole. That clip isn't
 * part of the timeline's preview, where the commit of any other gesture would erase its stored crop.
 */
export function getDisplayedTracks({ timeline }: EditorCore): SceneTracks | undefined {
  const tracks = timeline.getShownTracks();
  const { target } = useCropTargetStore.getState();
  if (!tracks || !target) return tracks;
  if (uncropped?.tracks !== tracks || uncropped.target !== target) {
    const result = updateElementInTracks({
      tracks,
      ...target,
      update: element => ({ ...element, crop: undefined }),
    });
    uncropped = { tracks, target, result };
  }
  return uncropped.result;
}
