import { useState } from 'react';
import { isEqual } from '@/canvas/model/plainValues';
import type { TimeRange } from '@/common/bridge/mediaOpsApi';
import type { NodeClip } from '@/generation/plan/nodeSources';
import { Button } from '@/kit/controls/Button';
import { promptDesktopOnly } from '@/kit/dialogs/promptDesktopOnly';
import { toast } from '@/kit/dialogs/toast';
import { clampEnd, clampStart, isLongEnough } from '../../clips/clipWindow';
import { canCut, cutToFile } from '../../clips/cutToFile';
import { formatClipTime } from '../../clips/times';
import { useFilmStrip } from '../../filmTools/film/useFilmStrip';
import { ClipStrip } from '../../filmTools/strip/ClipStrip';
import type { Card } from '../state/card';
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
  const [chosen, setChosen] = useState<TimeRange>();
  const [dragged, setDragged] = useState<TimeRange>();
  const [isCutting, setCutting] = useState(false);
  const range = chosen ?? clip.range ?? { start: 0, end: duration };
  const shown = dragged ?? range;
  // A run uses the piece that was cut, even if the selection has changed since.
  const isCut = clip.url !== undefined && isEqual(shown, clip.range);

  async function cut() {
    if (!canCut()) return promptDesktopOnly('视频裁剪');
    setCutting(true);
    try {
      const { url } = await cutToFile({ videoUrl: clip.source, ...range, name: `reshoot-${card.nodeId}` });
      card.patchNode({ reshootClip: url, reshootClipRange: range });
      toast.success(`已裁剪片段 ${spanText(range)}，作为重拍源`);
    } catch (error) {
      toast.failure('裁剪失败', error);
    }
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
        pictures={pictures.length === 10 ? pictures : []}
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
          setChosen(next);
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
