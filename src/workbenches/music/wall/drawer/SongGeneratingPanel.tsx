import { Check } from 'lucide-react';
import { Button } from '@/kit/controls/Button';
import { ElapsedClock } from '../../model/ElapsedClock';
import { engineName } from '../../model/engines';
import { kindLabel, songStartedAt, songTitle } from '../../model/labels';
import { useSongJobActions } from '../actions/useSongJobActions';
import rows from '../rows/rows.module.css';
import { DetailSection } from './DetailSection';
import styles from './drawer.module.css';
import { shownSteps } from './jobSteps';
import type { PanelProps } from './SongDetailDrawer';

export function SongGeneratingPanel({ song, actions }: PanelProps) {
  const { cancel } = useSongJobActions(song, actions, true);
  return (
    <>
      <div className={styles.recording}>
        <span className={rows.recording} aria-hidden />
        REC <ElapsedClock since={songStartedAt(song)} />
      </div>
      <h4>
        正在{kindLabel(song.kind)}「{songTitle(song)}」
      </h4>
      <p className={styles.meta}>{engineName(song.engine)} · 预计 1 分钟内完成</p>
      <ol className={styles.steps}>
        {shownSteps(song).map(({ label, status }, index) => (
          <li
            className="cx-row"
            key={index}
            data-status={status}
            aria-current={status === 'cur' ? 'step' : undefined}
          >
            <span aria-hidden>{status === 'done' && <Check size={12} />}</span>
            {label}
          </li>
        ))}
      </ol>
      {song.prompt.trim() && (
        <DetailSection title="音乐描述">
          <p className={styles.text}>{song.prompt}</p>
        </DetailSection>
      )}
      <p className={styles.note}>
        可以继续创作其他作品，或关闭弹框回到画布；任务会在后台继续，完成后作品出现在卡片墙中。
      </p>
      <Button variant="danger" onClick={cancel}>
        取消生成
      </Button>
    </>
  );
}
