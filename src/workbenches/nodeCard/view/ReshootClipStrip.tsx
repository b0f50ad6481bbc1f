import { useState } from 'react';
import type { TimeRange } from '@/common/bridge/mediaOpsApi';
import type { NodeClip } from '@/generation/plan/nodeSources';
import { Button } from '@/kit/controls/Button';
import { toast } from '@/kit/dialogs/toast';
import { clampEnd, clampStart, isLongEnough } from '../../clips/clipWindow';
import { formatClipTime } from '../../clips/times';
import { useFilmStrip } from '../../filmTools/film/useFilmStrip';
import { ClipStrip } from '../../filmTools/strip/ClipStrip';
import type { Card } from '../state/card';
import { chooseReshootRange, cutClip } from '../state/reshoot';
import styles from './card.module.css';

const names = { start: '重拍片段起点', end: '重拍片段终点' };

const spanText = ({ start, end }: TimeRange) => `${formatClipTime(start)} – ${formatClipTime(end)}`;

interface ReshootClipStripProps {
  card: Card;
  clip: NodeClip;
}

/** Chooses the piece of a film to reshoot, and cuts it out. */
export function ReshootClipStrip({ card, clip }: ReshootClipStripProps) {
  const { pictures, duration } = useFilmStrip(clip.source, 10);
  const [dragged, setDragged] = useState<TimeRange>();
  const [isCutting, setCutting] = useState(false);
  const range = clip.range ?? { start: 0, end: duration };
  const shown = dragged ?? range;
  const isCut = clip.url !== undefined && !dragged;

  async function cut() {
    setCutting(true);
    const isDone = await cutClip(card, clip, range);
    if (isDone) toast.success(`已裁剪片段 ${spanText(range)}，作为重拍源`);
    setCutting(false);
  }

  return (
    <section aria-label="重拍片段" className={styles.reshoot}>
      <header>
        原视频抽帧 · 拖动选择重拍片段
        <output data-cut={isCut || undefined}>
          {spanText(shown)}
          {isCut && ' ✓ 已裁'}
        </output>
      </header>
      <ClipStrip
        pictures={pictures.every(Boolean) ? pictures : []}
        duration={duration}
        range={range}
        names={names}
        emptyText="抽帧中…"
        clampEdge={(edge, time, { start, end }) =>
          edge === 'start' ? clampStart(time, end) : clampEnd(time, start, duration)
        }
        onDrag={setDragged}
        onCommit={next => {
          setDragged(undefined);
          chooseReshootRange(card, next);
        }}
      />
      <Button
        size="sm"
        variant="secondary"
        loading={isCutting}
        disabled={duration === 0 || !isLongEnough(range)}
        onClick={cut}
      >
        {isCutting ? '裁剪中…' : clip.url ? '重新裁剪片段' : '裁剪该片段'}
      </Button>
    </section>
  );
}
