import { Plus, X } from 'lucide-react';
import { type CSSProperties, type PointerEvent, useState } from 'react';
import { formatPlayTime } from '@/canvas/nodes/players/waveBars';
import { Button } from '@/kit/controls/Button';
import { IconButton } from '@/kit/controls/IconButton';
import type { KouboOverlay } from '../records';
import { draggedSpan } from './overlays';
import styles from './steps.module.css';

type Part = 'move' | 'start' | 'end';

/** An overlay's ends and its middle can be grabbed, however long the film is. */
const leastWidth = '28px';

interface Drag {
  id: string;
  part: Part;
  /** Where the pointer went down, and how wide the track is. */
  x: number;
  width: number;
  span: Pick<KouboOverlay, 'start' | 'end'>;
}

interface TimelineProps {
  clips: readonly KouboOverlay[];
  /** Seconds of the film; 0 while it isn't known. */
  duration: number;
  onChange(id: string, span: Pick<KouboOverlay, 'start' | 'end'>): void;
  onRemove(id: string): void;
  onAdd(): void;
}

/** The times at which pictures lie over the film. A drag is one change. */
export function KouboOverlayTimeline({ clips, duration, onChange, onRemove, onAdd }: TimelineProps) {
  const [drag, setDrag] = useState<Drag>();
  const [seconds, setSeconds] = useState(0);
  const spanOf = (clip: KouboOverlay) =>
    drag?.id === clip.id ? draggedSpan(drag.span, drag.part, seconds, duration) : clip;

  function grab(event: PointerEvent<HTMLElement>, clip: KouboOverlay, part: Part) {
    const track = event.currentTarget.closest('[data-track]');
    if (!track || duration <= 0 || event.button !== 0) return;
    event.stopPropagation();
    event.currentTarget.setPointerCapture(event.pointerId);
    const { start, end } = clip;
    setSeconds(0);
    setDrag({ id: clip.id, part, x: event.clientX, width: track.clientWidth, span: { start, end } });
  }
  const move = (event: PointerEvent) =>
    drag && setSeconds(((event.clientX - drag.x) / drag.width) * duration);
  function drop() {
    if (drag && seconds !== 0) onChange(drag.id, draggedSpan(drag.span, drag.part, seconds, duration));
    setDrag(undefined);
  }
  const handle = (clip: KouboOverlay, part: Part) => ({
    onPointerDown: (event: PointerEvent<HTMLElement>) => grab(event, clip, part),
    onPointerMove: move,
    onPointerUp: drop,
    onPointerCancel: () => setDrag(undefined),
  });

  return (
    <div className={styles.timeline}>
      <h3>
        {`画中画 · ${clips.length} 段`}
        <Button variant="secondary" size="sm" iconLeft={<Plus />} onClick={onAdd}>
          加一段
        </Button>
      </h3>
      {duration <= 0 && <small>尚未生成配音，无法确定成片时长，时间轴暂不可编辑。</small>}
      <div className={styles.track}>
        <span>主画面</span>
        <div className={styles.main}>{duration > 0 ? formatPlayTime(duration) : '—'}</div>
      </div>
      {clips.map((clip, index) => {
        const name = `叠加 ${index + 1}`;
        const { start, end } = spanOf(clip);
        const times = `${formatPlayTime(start)}–${formatPlayTime(end)}`;
        const share = (time: number) =>
          Math.min(100, Math.max(0, duration > 0 ? (100 * time) / duration : 0));
        return (
          <div key={clip.id} className={styles.track}>
            <span>{name}</span>
            <div data-track>
              <div
                className={styles.block}
                data-tint={index % 3}
                title={times}
                style={
                  {
                    left: `min(${share(start)}%, 100% - ${leastWidth})`,
                    width: `${share(end - start)}%`,
                    '--least': leastWidth,
                  } as CSSProperties
                }
                {...handle(clip, 'move')}
              >
                <span aria-hidden title={`${name}：拖动改起点`} {...handle(clip, 'start')} />
                <span className={styles.times} data-before={start + end > duration}>
                  {times}
                </span>
                <span aria-hidden title={`${name}：拖动改终点`} {...handle(clip, 'end')} />
              </div>
            </div>
            <IconButton size="sm" label={`删掉${name}`} onClick={() => onRemove(clip.id)}>
              <X />
            </IconButton>
          </div>
        );
      })}
      {clips.length > 0 && <small>拖动两端调整时段，拖动中间整体平移；位置与大小在下方设置。</small>}
    </div>
  );
}
