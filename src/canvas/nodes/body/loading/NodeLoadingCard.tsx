import { useSyncExternalStore } from 'react';
import { subscribeToNodes, usePerfLite } from '@/canvas/model/hooks';
import { openDocument } from '@/canvas/model/openDocument';
import { generationProgress } from '@/generation/runner/generationProgress';
import { useSecondsSince } from '@/kit/useSecondsSince';
import { formatPlayTime } from '../../players/waveBars';
import { DotMatrixCanvas } from './DotMatrixCanvas';
import styles from './loading.module.css';
import { computeQueueBadges } from './queueBadges';

const kindWords = { image: '图片', video: '视频', audio: '音频', text: '文本' };

interface NodeLoadingCardProps {
  progressNodeId: string;
  type?: keyof typeof kindWords;
  startedAt?: number;
  /** Set while media are copied in, not generated. */
  importProgress?: number;
  /** The word for the work on imported media: "转码". */
  importWord?: string;
  loadingLabel?: string;
}

/** The clock, progress and current step of a run or an import. */
export function NodeLoadingCard(props: NodeLoadingCardProps) {
  const { progressNodeId: id, type = 'image', startedAt, importProgress, loadingLabel } = props;
  const { importWord = '导入' } = props;
  const isLite = usePerfLite();
  const elapsed = useSecondsSince(startedAt);
  const progress = useSyncExternalStore(generationProgress.subscribe, () => generationProgress.readNode(id));
  const queueBadge = useSyncExternalStore(subscribeToNodes, () =>
    computeQueueBadges(openDocument.nodes).get(id),
  );

  // How far a transcode is may not be known, or not yet.
  const isImport = importProgress !== undefined || props.importWord !== undefined;
  const percent = isImport
    ? importProgress && Math.min(100, Math.max(0, Math.round(importProgress)))
    : progress?.pct;
  const step = isImport ? undefined : loadingLabel || progress?.label || progress?.eta;
  // A video's bar creeps by single percents. Gliding there would keep the page drawing for as long as it waits.
  const glide = type === 'video' ? '0s' : '600ms';
  const percentText = percent === undefined ? '' : ` ${percent}%`;
  const label = `${kindWords[type]}${isImport ? importWord : '生成'}中${percentText}${step ? `：${step}` : ''}`;

  return (
    <div role="status" aria-label={label} className={styles.card} data-lite={isLite || undefined}>
      {isLite ? (
        <div className={styles.stillDots} />
      ) : (
        <DotMatrixCanvas cols={28} rows={13} className={styles.dots} />
      )}
      {percent !== undefined && (
        <div
          role="progressbar"
          aria-valuemin={0}
          aria-valuemax={100}
          aria-valuenow={percent}
          className={styles.bar}
        >
          <i style={{ scale: `${percent / 100} 1`, transitionDuration: isImport ? '160ms' : glide }} />
        </div>
      )}
      {step && (
        <p className={styles.step} aria-live="polite">
          {step}
        </p>
      )}
      <footer className={styles.line} aria-live="off">
        <i className={styles.marker} />
        <span>
          REC {formatPlayTime(elapsed)}
          {!isImport && percentText && ` ·${percentText}`}
        </span>
        <span className={styles.end}>{isImport ? `${importWord}${percentText}` : queueBadge}</span>
      </footer>
    </div>
  );
}
