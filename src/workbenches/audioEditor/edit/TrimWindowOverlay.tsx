import { type KeyboardEvent, type PointerEvent, useEffect, useRef } from 'react';
import type { NodeView } from '@/canvas/nodes/registry/records';
import type { TimeRange } from '@/common/bridge/mediaOpsApi';
import { keepInside } from '@/kit/keepInside';
import { isComposingKey, isTypingTarget } from '@/kit/keys';
import { isAnyOverlayOpen } from '@/kit/overlays/overlayStack';
import { usePointerDrag } from '@/kit/pointerDrag';
import { clampEnd, clampPosition, clampStart } from '../../clips/clipWindow';
import { formatClipTime } from '../../clips/times';
import { setEdgeAtPlayhead, setSelection, useAudioEdit, useSoundDuration } from './audioEdit';
import styles from './trimWindow.module.css';

interface TrimWindowOverlayProps {
  selection: TimeRange;
  duration: number;
  onChange(selection: TimeRange): void;
}

type Part = 'start' | 'end' | 'window';

/** Moves the window or one of its edges to another time. */
function moved(from: TimeRange, part: Part, time: number, duration: number): TimeRange {
  const { start, end } = from;
  if (part === 'start') return { start: clampStart(time, end), end };
  if (part === 'end') return { start, end: clampEnd(time, start, duration) };
  const position = clampPosition(time, end - start, duration);
  return { start: position, end: position + (end - start) };
}

/** The steps of the arrow keys in seconds. In a long sound, one pixel of the track is more than that. */
const keySteps: Record<string, number> = {
  ArrowLeft: -0.1,
  ArrowRight: 0.1,
  PageDown: -10,
  PageUp: 10,
};

const handles = [
  { part: 'start', label: '拖动调整截取起点' },
  { part: 'end', label: '拖动调整截取终点' },
] as const;

/** The selected piece of a sound, over its waveform. */
export function TrimWindowOverlay({ selection, duration, onChange }: TrimWindowOverlayProps) {
  const track = useRef<HTMLDivElement>(null);
  const drag = usePointerDrag();
  const { start, end } = selection;
  const percent = (time: number) => `${(time / duration) * 100}%`;

  const press = (part: Part) => (event: PointerEvent) => {
    event.stopPropagation();
    if (event.button !== 0) return;
    const from = part === 'end' ? end : start;
    drag.start(event, {
      onMove({ clientX }) {
        // The distance of the drag counts, not the pointer's place, since the handles lie beside their edges.
        const width = track.current?.getBoundingClientRect().width ?? 0;
        const travel = ((clientX - event.clientX) / width) * duration;
        if (width > 0) onChange(moved(selection, part, from + travel, duration));
      },
      onEnd: outcome => outcome === 'cancel' && onChange(selection),
    });
  };

  const moveByKey = (part: 'start' | 'end') => (event: KeyboardEvent) => {
    const step = keySteps[event.key];
    if (step === undefined) return;
    event.preventDefault();
    event.stopPropagation();
    onChange(moved(selection, part, selection[part] + step * (event.shiftKey ? 10 : 1), duration));
  };

  return (
    <div
      ref={track}
      data-workbench-history-root
      className={`nodrag nopan nowheel nokey ${styles.track}`}
      onPointerDown={keepInside}
    >
      <div
        data-control
        className={styles.window}
        style={{ left: percent(start), width: percent(end - start) }}
        onPointerDown={press('window')}
      >
        <span className={styles.length}>{(end - start).toFixed(2)} s</span>
        {handles.map(({ part, label }) => (
          <button
            key={part}
            type="button"
            role="slider"
            className={styles.handle}
            data-part={part}
            title={label}
            aria-label={label}
            aria-valuemin={0}
            aria-valuemax={duration}
            aria-valuenow={selection[part]}
            aria-valuetext={formatClipTime(selection[part])}
            onPointerDown={press(part)}
            onKeyDown={moveByKey(part)}
          />
        ))}
      </div>
    </div>
  );
}

const edgeKeys: Record<string, 'start' | 'end'> = { KeyI: 'start', KeyO: 'end' };

/** Sets an edge where the sound plays. In a long sound a pixel is seconds wide, so the place is found by listening. */
function setEdgeByKey(event: globalThis.KeyboardEvent) {
  const edge = edgeKeys[event.code];
  const isCommand = event.ctrlKey || event.metaKey || event.altKey;
  if (!edge || isCommand || isComposingKey(event) || isTypingTarget(event.target) || isAnyOverlayOpen())
    return;
  event.preventDefault();
  setEdgeAtPlayhead(edge);
}

/** The trim window of a node, as the node registry mounts it. */
export function NodeTrimWindow({ node: { id } }: { node: NodeView }) {
  const selection = useAudioEdit(({ edit }) => (edit?.nodeId === id ? edit.selection : null));
  const duration = useSoundDuration(id);
  useEffect(() => {
    window.addEventListener('keydown', setEdgeByKey);
    return () => window.removeEventListener('keydown', setEdgeByKey);
  }, []);
  if (!selection || !duration) return null;
  return <TrimWindowOverlay selection={selection} duration={duration} onChange={setSelection} />;
}
