import { useEffect, useRef, useState } from 'react';
import type { TimeRange } from '@/common/bridge/mediaOpsApi';
import { Button } from '@/kit/controls/Button';
import { SeekLine } from '@/kit/controls/SeekLine';
import { promptDesktopOnly } from '@/kit/dialogs/promptDesktopOnly';
import { toast } from '@/kit/dialogs/toast';
import { useFilmSource } from '@/storage/media/playback/useFilmSource';
import { isLongEnough } from '../../clips/clipWindow';
import { canCut, cutToFile } from '../../clips/cutToFile';
import { ToolCard } from '../../imageTools/panel/ToolCard';
import { useFilmClock } from '../film/useFilmClock';
import { useFilmMetadata } from '../film/useFilmMetadata';
import { useFilmRate } from '../film/useFilmRate';
import { useFilmStrip } from '../film/useFilmStrip';
import { ClipStrip, type StripEdge } from '../strip/ClipStrip';
import styles from './extend.module.css';
import {
  clampClipEdge,
  extendableLength,
  formatClipClock,
  formatClipLength,
  lastSeconds,
  moveClip,
  stripAround,
} from './extendClip';

const names = { start: '片段起点', end: '片段终点' };
const hintMs = 3000;

function Hint() {
  const [isShown, setShown] = useState(true);
  useEffect(() => {
    const timer = setTimeout(() => setShown(false), hintMs);
    return () => clearTimeout(timer);
  }, []);
  return isShown && <span className={styles.hint}>视频将从片段终点继续</span>;
}

interface VideoExtendClipPickerProps {
  nodeId: string;
  videoUrl: string;
  onConfirm(clip: TimeRange & { clipUrl: string }): void;
}

/** Chooses the piece that a film is to go on from, and cuts it out. */
export function VideoExtendClipPicker({ nodeId, videoUrl, onConfirm }: VideoExtendClipPickerProps) {
  const source = useFilmSource(videoUrl);
  const [video, setVideo] = useState<HTMLVideoElement | null>(null);
  const { duration } = useFilmMetadata(video);
  const fps = useFilmRate(videoUrl);
  const clock = useFilmClock(video, fps);
  const [chosen, setChosen] = useState<TimeRange>();
  const [looksAt, setLooksAt] = useState<TimeRange>();
  const [isCutting, setCutting] = useState(false);
  const readout = useRef<HTMLOutputElement>(null);

  const clip = chosen ?? lastSeconds(duration);
  const view = stripAround(looksAt ?? lastSeconds(duration), duration);
  const { pictures } = useFilmStrip(videoUrl, 10, { piece: duration > 0 ? view : undefined });
  const inView = ({ start, end }: TimeRange): TimeRange => ({
    start: start - view.start,
    end: end - view.start,
  });
  const inFilm = ({ start, end }: TimeRange): TimeRange => ({
    start: start + view.start,
    end: end + view.start,
  });

  const rangeLabel = ({ start, end }: TimeRange) =>
    `${formatClipClock(start)} – ${formatClipClock(end)} · ${formatClipLength(end - start)}`;
  // The clip ends with the frame before its end.
  const showEdge = ({ start, end }: TimeRange, edge: StripEdge) =>
    clock?.show(edge === 'start' ? start : end - 0.02 / fps);
  useEffect(() => {
    if (duration > 0) void clock?.show(duration);
  }, [clock, duration]);

  function follow(range: TimeRange, edge: StripEdge) {
    if (readout.current) readout.current.textContent = rangeLabel(range);
    void showEdge(range, edge);
  }

  function choose(range: TimeRange, edge: StripEdge) {
    follow(range, edge);
    setChosen(range);
  }

  async function confirm() {
    if (!canCut()) return promptDesktopOnly('视频延长');
    setCutting(true);
    try {
      const { url: clipUrl } = await cutToFile({ videoUrl, ...clip, name: `extend-${nodeId}` });
      onConfirm({ clipUrl, ...clip });
    } catch (error) {
      toast.failure('裁剪失败', error);
      setCutting(false);
    }
  }

  const { min, max } = extendableLength;
  const isTooShort = duration > 0 && !isLongEnough(clip, min);
  return (
    <ToolCard
      title="视频延长"
      head={<Hint />}
      hint={isTooShort ? `视频需大于 ${min} 秒` : `选取 ${min} – ${max} 秒的片段，模型从它的终点继续`}
      actions={
        <Button
          size="sm"
          variant="primary"
          loading={isCutting}
          disabled={duration === 0 || isTooShort}
          onClick={confirm}
        >
          {isCutting ? '裁剪中…' : '延长该片段'}
        </Button>
      }
    >
      <div className={styles.picker}>
        <video
          key={source.attempt}
          ref={setVideo}
          src={source.effectiveSrc}
          muted
          playsInline
          preload="auto"
          onError={source.handleError}
        />
        {source.error && <p role="alert">{source.error}</p>}
        <output ref={readout} aria-label="延长片段">
          {rangeLabel(clip)}
        </output>
        <ClipStrip
          pictures={pictures}
          names={names}
          emptyText="抽帧中…"
          duration={view.end - view.start}
          range={inView(clip)}
          clampEdge={(edge, time, range) =>
            clampClipEdge(edge, time + view.start, inFilm(range), duration) - view.start
          }
          moveTo={(position, range) => inView(moveClip(inFilm(range), position + view.start, duration))}
          onDrag={(range, edge) => follow(inFilm(range), edge)}
          onCommit={(range, edge) => choose(inFilm(range), edge)}
        />
        {duration > view.end - view.start && (
          <SeekLine
            aria-label="片段在视频中的位置"
            max={duration - (clip.end - clip.start)}
            step={1}
            value={clip.start}
            onChange={({ currentTarget }) =>
              choose(moveClip(clip, currentTarget.valueAsNumber, duration), 'end')
            }
            onPointerUp={() => setLooksAt(clip)}
            onKeyUp={() => setLooksAt(clip)}
          />
        )}
      </div>
    </ToolCard>
  );
}
