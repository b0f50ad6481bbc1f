import { Clapperboard } from 'lucide-react';
import { GatedImage } from '@/canvas/nodes/body/pictures/GatedImage';
import { formatPlayTime } from '@/canvas/nodes/players/waveBars';
import type { NodeView } from '@/canvas/nodes/registry/records';
import { sendWindowEvent } from '@/common/windowEvents';
import { useSecondsSince } from '@/kit/useSecondsSince';
import { platformHost } from '@/platform/platformHost';
import { useSmallPicture } from '@/storage/media/useSmallPicture';
import { OpenWorkbenchButton, WorkbenchCard } from '@/workbenches/frame/card/WorkbenchCard';
import '../events';
import { stageNames } from '../model/stageNames';
import { readKoubo, summarizeKoubo, untitledKoubo } from '../model/state';
import { stageLabels } from '../model/statusTexts';
import { kouboStageNames } from '../records';
import styles from './card.module.css';

const Running = ({ stage, since }: { stage: keyof typeof stageNames; since: number | undefined }) => (
  <>{`${stageNames[stage]}生成中 · 已用 ${formatPlayTime(useSecondsSince(since))}`}</>
);

/** A talking-head film on the canvas: how far it is, and the way into its workbench. */
export function KouboNodeCard({ node: { id, data } }: { node: NodeView }) {
  const {
    kouboTitle,
    kouboStatus,
    kouboDoneCount,
    kouboCoverImage,
    kouboFinalVideo,
    kouboRunningStage: stage,
    kouboRunningSince,
  } = summarizeKoubo(readKoubo(data));
  const cover = useSmallPicture(kouboCoverImage);
  // The summary knows nothing between not begun and all done. Who wants no cover is done with the film.
  const status = kouboStatus === 'idle' && kouboFinalVideo ? 'done' : kouboStatus;
  const isBegun = status === 'idle' && kouboDoneCount > 0;
  const canOpen = platformHost.capabilities.ffmpeg;
  const open = () => canOpen && sendWindowEvent('orvex_open_koubo_workbench', { nodeId: id });
  return (
    <WorkbenchCard
      icon={Clapperboard}
      name="口播"
      state={{ tone: status, text: isBegun ? '未完成' : (stageLabels[status] ?? stageLabels.idle) }}
      onOpen={open}
    >
      <div className={`cx-row cx-apart ${styles.body}`}>
        <span className={styles.cover}>{cover && <GatedImage src={cover} alt="封面" />}</span>
        <strong>{kouboTitle || untitledKoubo}</strong>
      </div>
      <footer>
        <small>
          {stage && stage in stageNames ? (
            <Running stage={stage} since={kouboRunningSince} />
          ) : (
            `已完成 ${kouboDoneCount} / ${kouboStageNames.length} 步`
          )}
        </small>
        {canOpen && <OpenWorkbenchButton onOpen={open} />}
      </footer>
      {!canOpen && <small>网页版暂不支持口播，请在桌面客户端打开</small>}
    </WorkbenchCard>
  );
}
