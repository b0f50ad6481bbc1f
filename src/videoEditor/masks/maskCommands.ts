/*
 * Removes and inverts masks on timeline elements, and inserts or deletes the points of freeform
 * masks, as commands that rewrite the tracks. The commands for whole masks supply `editElement`
 * and leave the track handling to their base class. Those for points supply `editPath`, which only
 * turns old params into new ones; the shared `edit` finds the mask, writes the params back and
 * sets the selection. An edit that returns undefined changes neither tracks nor selection.
 */
import { ElementCommand } from '../core/commands/ElementCommand';
import { TracksCommand, type TracksEdit } from '../core/commands/TracksCommand';
import type { Point } from '../geometry/points';
import type { TimelineElement } from '../model/elements';
import type { FreeformMaskParams } from '../model/masks';
import { findElement, type SceneTracks, updateElementInTracks } from '../model/tracks';
import { editElementMask, findElementMask, type MaskRef, withMaskParams } from './elementMasks';
import { insertFreeformPointAt, removeFreeformPoints } from './freeform/editPath';
import type { MaskBounds } from './records';

export class RemoveMaskCommand extends ElementCommand<MaskRef> {
  protected editElement(element: TimelineElement): TimelineElement {
    // The callback's result takes the mask's place, so an empty list leaves nothing of it.
    return editElementMask(element, this.input.maskId, () => []);
  }

  protected override edit(tracks: SceneTracks): TracksEdit | undefined {
    // The selection is compared by mask id before it is touched, so points selected on another
    // mask stay selected.
    const edit = super.edit(tracks);
    // Selected points of a mask that is gone would swallow the next press of Delete.
    const hadPoints = this.editor.selection.getSelectedMaskPointSelection()?.maskId === this.input.maskId;
    return edit && hadPoints ? { ...edit, selection: { selectedMaskPoints: null } } : edit;
  }
}

export class ToggleMaskInvertedCommand extends ElementCommand<MaskRef> {
  protected editElement(element: TimelineElement): TimelineElement {
    return editElementMask(element, this.input.maskId, mask =>
      withMaskParams(mask, { inverted: !mask.params.inverted }),
    );
  }
}

interface PathEdit {
  params: FreeformMaskParams;
  /** The points that are selected afterwards. */
  pointIds?: string[];
}

/**
 * Subclasses see nothing but the params, so an `editPath` needs no knowledge of tracks, and the
 * mask is known to be freeform when it runs.
 */
abstract class FreeformPathCommand<Input extends MaskRef> extends TracksCommand<Input> {
  /** Answers null when there is nothing to do. */
  protected abstract editPath(params: FreeformMaskParams): PathEdit | null;

  protected edit(tracks: SceneTracks): TracksEdit | undefined {
    const { trackId, elementId, maskId } = this.input;
    const element = findElement(tracks, { trackId, elementId });
    const mask = element && findElementMask(element, maskId);
    // This is falsy in each case without work: the element or the mask is gone, the mask has
    // another type, or `editPath` returned null.
    const edit = mask?.type === 'freeform' && this.editPath(mask.params);
    if (!edit) return undefined;

    const { params, pointIds } = edit;
    return {
      tracks: updateElementInTracks({
        tracks,
        trackId,
        elementId,
        // The mask is looked up again inside the element that is being updated, and only its
        // params are replaced.
        update: element => editElementMask(element, maskId, mask => withMaskParams(mask, params)),
      }),
      selection: { selectedMaskPoints: pointIds ? { trackId, elementId, maskId, pointIds } : null },
    };
  }
}

export interface MaskPointInsertion extends MaskRef {
  segmentIndex: number;
  /**
   * In the same canvas pixels as `bounds`, which tell where the element lies.
   */
  canvasPoint: Point;
  bounds: MaskBounds;
}

export class InsertMaskPointCommand extends FreeformPathCommand<MaskPointInsertion> {
  protected editPath(params: FreeformMaskParams): PathEdit | null {
    const { segmentIndex, canvasPoint, bounds } = this.input;
    const inserted = insertFreeformPointAt({ params, segmentIndex, canvasPoint, bounds });
    // The new point becomes the whole selection, replacing what was selected before.
    return inserted && { params: inserted.params, pointIds: [inserted.pointId] };
  }
}

export class RemoveMaskPointsCommand extends FreeformPathCommand<MaskRef & { pointIds: string[] }> {
  protected editPath(params: FreeformMaskParams): PathEdit | null {
    const remaining = removeFreeformPoints(params, this.input.pointIds);
    // No `pointIds` are passed on, so `edit` clears the selection and no deleted id stays in it.
    return remaining && { params: remaining };
  }
}
