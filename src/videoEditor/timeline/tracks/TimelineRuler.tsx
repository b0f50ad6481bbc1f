import { useEditor } from '../../core/hooks/useEditor';
import { DEFAULT_FPS } from '../../model/defaults';
import { RULER_HEIGHT } from '../view/rows';
import { listRulerTicks } from '../view/rulerTicks';
import { pixelsPerSecondAt } from '../view/scale';
import { useViewState } from '../view/viewContext';
import styles from './tracks.module.css';

export function TimelineRuler() {
  const fps = useEditor(editor => editor.project.getActiveOrNull()?.settings.fps ?? DEFAULT_FPS);
  const zoomLevel = useViewState(state => state.zoomLevel);
  const contentWidth = useViewState(state => state.contentWidth);
  const { left, right } = useViewState(state => state.mounted);
  const ticks = listRulerTicks({ zoomLevel, fps, left, right: Math.min(right, contentWidth) });
  const origin = ticks[0]?.x ?? 0;
  const marks = ticks.map(({ x, label }) => `M${x - origin + 0.5} 0v${label ? 16 : 4}`).join('');
  return (
    <div
      role="slider"
      tabIndex={0}
      aria-label="时间线标尺"
      aria-valuemin={0}
      aria-valuemax={Math.round(contentWidth / pixelsPerSecondAt(zoomLevel))}
      aria-valuenow={0}
      className={styles.ruler}
      style={{ height: RULER_HEIGHT }}
    >
      <svg aria-hidden style={{ left: origin }} width={Math.max(0, right - origin)} height={RULER_HEIGHT}>
        <path d={marks} />
      </svg>
      {ticks.map(
        ({ index, x, label }) =>
          label && (
            <span key={index} style={{ left: x }}>
              {label}
            </span>
          ),
      )}
    </div>
  );
}
