import { useCallback, useEffect, useMemo, useRef, useState } from 'react';
import { keepKeysUnderPopover } from '../../../actions/keyDispatcher';
import type { CubicBezier } from '../../../animation/bezier';
import type { EditorCore } from '../../../core/EditorCore';
import { useEditor } from '../../../core/hooks/useEditor';
import { applyCurveToAnimations, buildCurveUpdates } from './curveEdits';
import { resolveCurveEditorState } from './curveState';

/** Without a selected keyframe, no edit of the tracks concerns the curve. */
function curveInputs({ selection, timeline }: EditorCore) {
  const selectedKeyframes = selection.getSelectedKeyframes();
  return { selectedKeyframes, tracks: selectedKeyframes.length > 0 ? timeline.getTracks() : undefined };
}

export function useCurveEditor() {
  const { timeline } = useEditor();
  const inputs = useEditor(curveInputs);
  const state = useMemo(() => resolveCurveEditorState(inputs), [inputs]);
  const [open, setOpen] = useState(false);
  const isPreviewing = useRef(false);
  // The popover fades out under a pointer that may still hold a handle.
  const edited = open && state.status === 'ready' ? state : null;

  const onCancelPreview = useCallback(() => {
    if (isPreviewing.current) timeline.discardPreview();
    isPreviewing.current = false;
  }, [timeline]);
  // A preview ends with the popover, and with the segments that it was made for.
  useEffect(() => (edited ? onCancelPreview : undefined), [edited, onCancelPreview]);
  useEffect(() => (open ? keepKeysUnderPopover(['playback', 'navigation', 'history']) : undefined), [open]);

  return {
    state,
    open,
    onOpenChange: setOpen,
    onCancelPreview,
    onPreviewValue(curve: CubicBezier) {
      if (!edited) return;
      const { trackId, elementId } = edited;
      const animations = applyCurveToAnimations(edited, curve);
      isPreviewing.current = true;
      timeline.previewElements({ updates: [{ trackId, elementId, updates: { animations } }] });
    },
    onCommitValue(curve: CubicBezier) {
      if (!edited) return;
      isPreviewing.current = false;
      timeline.updateKeyframeCurves({ keyframes: buildCurveUpdates(edited, curve) });
    },
  };
}
