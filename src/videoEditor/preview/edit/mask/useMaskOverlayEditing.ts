import { type PointerEvent, useEffect } from 'react';
import { useEditor } from '../../../core/hooks/useEditor';
import { isSelectionOfMask, replaceMask, withMaskParams } from '../../../masks/elementMasks';
import { appendFreeformPoint, MIN_CLOSED_POINTS } from '../../../masks/freeform/editPath';
import { getMaskDefinition } from '../../../masks/maskRegistry';
import type { MaskHandleId } from '../../../masks/records';
import { type ElementRef, isMaskableElement } from '../../../model/elements';
import type { MaskParams } from '../../../model/masks';
import { usePreviewViewport } from '../../viewport/usePreviewViewport';
import { useEditableElements } from '../shownElements';
import { type CanvasGesture, type SnapLineReporter, useCanvasGesture } from '../useCanvasGesture';
import { maskSpaceOf } from './maskSpace';

const SEGMENT_DRAG_THRESHOLD_PX = 4;

/** The element's active mask and its selected points. Points that the mask no longer has leave the selection. */
function useActiveMask(ref: ElementRef) {
  const { selection } = useEditor();
  const points = useEditor(editor => editor.selection.getSelectedMaskPointSelection());
  const [shown] = useEditableElements([ref]);
  const masks = (shown && isMaskableElement(shown.element) && shown.element.masks) || [];
  const withPoints = masks.find(({ id }) => isSelectionOfMask({ selection: points, ...ref, maskId: id }));
  const path = withPoints?.type === 'freeform' ? withPoints.params.path : [];
  const pointIds = points?.pointIds.filter(pointId => path.some(({ id }) => id === pointId)) ?? [];

  useEffect(() => {
    if (!points || pointIds.length === points.pointIds.length) return;
    if (pointIds.length === 0) selection.clearMaskPointSelection();
    else selection.setSelectedMaskPoints({ selection: { ...points, pointIds } });
  });
  // Points that aren't shown any more would still be what Delete removes.
  useEffect(() => () => selection.clearMaskPointSelection(), [selection]);

  const mask = withPoints ?? masks[0];
  return shown && mask ? { bounds: shown.bounds, masks, mask, pointIds } : null;
}

/** Null while the element isn't seen or has no mask. */
export function useMaskOverlayEditing({ target, ...reporter }: SnapLineReporter & { target: ElementRef }) {
  const { timeline, selection } = useEditor();
  const viewport = usePreviewViewport();
  const startGesture = useCanvasGesture(reporter);
  const active = useActiveMask(target);
  if (!active) return null;

  const { masks, mask, pointIds } = active;
  const maskRef = { ...target, maskId: mask.id };
  const definition = getMaskDefinition(mask.type);
  const space = maskSpaceOf(active.bounds);
  const { bounds } = space;
  const scale = viewport.getDisplayScale();
  const pen = mask.type === 'freeform' ? mask.params : null;
  const isCreatingFreeformPathMask = pen !== null && (!pen.closed || pen.path.length === 0);

  const patchOf = (params: Partial<MaskParams>) => ({
    masks: replaceMask(masks, withMaskParams(mask, params)),
  });
  const write = (params: Partial<MaskParams>) =>
    timeline.updateElements({ updates: [{ ...target, patch: patchOf(params) }] });
  const selectPoints = (ids: string[]) =>
    selection.setSelectedMaskPoints({ selection: { ...maskRef, pointIds: ids } });

  const dragOf = (handleId: MaskHandleId): CanvasGesture => ({
    onMove({ origin, pointer, canvasSize, snapping }) {
      const [from, to] = [space.fromCanvas(origin), space.fromCanvas(pointer)];
      const drag = { handleId, startParams: mask.params, bounds, canvasSize };
      const travel = {
        startCanvasX: from.x,
        startCanvasY: from.y,
        deltaX: to.x - from.x,
        deltaY: to.y - from.y,
      };
      const proposedParams = withMaskParams(
        mask,
        definition.computeParamUpdate({ ...drag, ...travel }),
      ).params;
      const snapped = snapping && definition.interaction.snap?.({ ...drag, ...snapping, proposedParams });
      timeline.previewElements({
        updates: [{ ...target, updates: patchOf(snapped?.params ?? proposedParams) }],
      });
      return space.linesToCanvas(snapped?.activeLines ?? [], canvasSize);
    },
  });

  function handlePointerDown(press: PointerEvent, handleId: MaskHandleId) {
    if (isCreatingFreeformPathMask) {
      const isFirstPoint = handleId.kind === 'anchor' && handleId.pointId === pen.path[0]?.id;
      if (isFirstPoint && pen.path.length >= MIN_CLOSED_POINTS) write({ closed: true });
    } else if (handleId.kind === 'segment') {
      startGesture(press, {
        ...dragOf({ kind: 'position' }),
        threshold: SEGMENT_DRAG_THRESHOLD_PX,
        onClick: point =>
          timeline.insertFreeformPathMaskPoint({
            ...maskRef,
            segmentIndex: handleId.index,
            canvasPoint: space.fromCanvas(point),
            bounds,
          }),
      });
    } else if (handleId.kind === 'anchor' && press.shiftKey) {
      const { pointId } = handleId;
      selectPoints(
        pointIds.includes(pointId) ? pointIds.filter(id => id !== pointId) : [...pointIds, pointId],
      );
    } else {
      if (handleId.kind === 'anchor') selectPoints([handleId.pointId]);
      else selection.clearMaskPointSelection();
      startGesture(press, dragOf(handleId));
    }
  }

  function handleCanvasPointerDown(press: PointerEvent) {
    const point = viewport.screenToCanvas(press);
    if (pen && point && press.button === 0)
      write(appendFreeformPoint({ params: pen, canvasPoint: space.fromCanvas(point), bounds }));
  }

  const { handles, overlays } = definition.interaction.getInteraction({
    params: mask.params,
    bounds,
    scaleX: scale,
    scaleY: scale,
    displayScale: scale,
  });
  return {
    space,
    overlays,
    handlePositions: handles.map(handle => ({
      ...handle,
      isSelected: handle.id.kind === 'anchor' && pointIds.includes(handle.id.pointId),
    })),
    isCreatingFreeformPathMask,
    handlePointerDown,
    handleCanvasPointerDown,
  };
}
