/*
 * Ties a toolbar button to a popover in which the selected keyframes' curve is edited by hand or
 * picked from presets. The hook supplies the state and the callbacks: handle drags go out as
 * previews, while a released handle and a chosen preset both commit. When the state isn't ready,
 * its message takes the place of the editor and becomes the button's tooltip.
 */
import { Spline } from 'lucide-react';
import { useState } from 'react';
import { Popover } from '@/kit/overlays/Popover';
import { ToolbarIconButton } from '../toolbar/ToolbarIconButton';
import { BezierCurveEditor } from './BezierCurveEditor';
import { CurvePresetTabs } from './CurvePresetTabs';
import styles from './curves.module.css';
import { useCurveEditor } from './useCurveEditor';

/** The toolbar's button, and the curve of the selected keyframes that it opens. */
export function CurveEditorPopover() {
  const { state, open, onOpenChange, onPreviewValue, onCommitValue, onCancelPreview } = useCurveEditor();
  // Held in state and not in a ref, so that mounting the button renders again and the popover
  // receives its anchor.
  const [trigger, setTrigger] = useState<HTMLButtonElement | null>(null);
  // Lives here and not in the tabs, so that the expanded list doesn't depend on the popover
  // keeping its content mounted.
  const [isExpanded, setExpanded] = useState(false);
  const isReady = state.status === 'ready';
  return (
    <>
      <ToolbarIconButton
        ref={setTrigger}
        icon={Spline}
        tooltip={isReady ? '打开曲线图编辑器' : state.message}
        disabled={!isReady}
        isActive={open}
        onClick={() => onOpenChange(!open)}
      />
      {/* Beside the button: above it is the preview, on which the curve is judged. */}
      <Popover open={open} anchorEl={trigger} placement="right" onClose={() => onOpenChange(false)}>
        <div role="dialog" aria-label="曲线图编辑器" className={`cx-panel ${styles.popover}`}>
          {isReady ? (
            <BezierCurveEditor
              value={state.cubicBezier}
              onChange={onPreviewValue}
              onChangeEnd={onCommitValue}
              onCancel={onCancelPreview}
            />
          ) : (
            <p className={styles.message}>{state.message}</p>
          )}
          <div>
            <CurvePresetTabs
              value={isReady ? state.cubicBezier : undefined}
              onChoose={onCommitValue}
              isExpanded={isExpanded}
              onExpand={() => setExpanded(true)}
            />
          </div>
        </div>
      </Popover>
    </>
  );
}
