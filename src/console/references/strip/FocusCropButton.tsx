import { ScanSearch } from 'lucide-react';
import type { MouseEvent, ReactNode } from 'react';
import { sendWindowEvent } from '@/common/windowEvents';
import { Tooltip } from '@/kit/overlays/Tooltip';
import type { FocusEditorRequest } from '../../events';
import { consoleNeighbours } from '../../neighbours';
import styles from './thumb.module.css';

interface FocusCropTarget
  extends Pick<FocusEditorRequest, 'target' | 'workbenchNodeId'>,
    Partial<Pick<FocusEditorRequest, 'allReferenceImages' | 'currentIndex'>> {
  source?: { nodeId: string; name?: string; imageUrl: string };
}

export function openFocusEditor({
  source,
  allReferenceImages = [],
  currentIndex = 0,
  ...target
}: FocusCropTarget) {
  consoleNeighbours.prepareFocusEditor?.();
  if (target.target === 'workbench') sendWindowEvent('orvex_workbench_interact');
  sendWindowEvent('orvex_open_focus_editor', {
    ...target,
    sourceNodeId: source?.nodeId ?? '',
    sourceName: source?.name,
    sourceImageUrl: source?.imageUrl ?? '',
    allReferenceImages,
    currentIndex,
  });
}

interface FocusCropButtonProps extends FocusCropTarget {
  className?: string;
  title?: string;
  label?: string;
  disabled?: boolean;
  disabledTitle?: string;
  /** A tooltip that takes the place of the title. */
  guide?: ReactNode;
}

/** Lets the user frame a region of any picture on the canvas as a reference. */
export function FocusCropButton({
  className = styles.tile,
  title = '聚焦：框选参考图区域作为参考图',
  label,
  disabled = false,
  disabledTitle = '当前功能不使用参考图',
  guide,
  ...target
}: FocusCropButtonProps) {
  const name = disabled ? disabledTitle : title;
  const shownGuide = disabled ? null : guide;
  function open(event: MouseEvent) {
    event.stopPropagation();
    if (!disabled) openFocusEditor(target);
  }
  return (
    <Tooltip content={shownGuide}>
      <button
        type="button"
        className={className}
        aria-label={name}
        aria-disabled={disabled}
        title={shownGuide ? undefined : name}
        onClick={open}
      >
        <ScanSearch size={16} aria-hidden />
        {label}
      </button>
    </Tooltip>
  );
}
