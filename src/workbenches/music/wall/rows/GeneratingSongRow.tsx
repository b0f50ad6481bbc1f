import { PencilLine } from 'lucide-react';
import { memo } from 'react';
import { Button } from '@/kit/controls/Button';
import { IconButton } from '@/kit/controls/IconButton';
import { Tooltip } from '@/kit/overlays/Tooltip';
import { useOrderNote } from '@/orders/notes';
import { ElapsedClock } from '../../model/ElapsedClock';
import { engineShortName } from '../../model/engines';
import { kindLabel, songStartedAt, songTitle } from '../../model/labels';
import { useSongJobActions } from '../actions/useSongJobActions';
import styles from './rows.module.css';
import { SongRow, type SongRowProps, Tag } from './SongRow';

export const GeneratingSongRow = memo(function GeneratingSongRow({
  song,
  actions,
  isSelected,
}: SongRowProps) {
  const { cancel } = useSongJobActions(song, actions, isSelected);
  const { steps = [], current = 0 } = song.job ?? {};
  const title = songTitle(song);
  const waitsFor = useOrderNote({ id: song.id, part: 'song' });
  return (
    <SongRow song={song} actions={actions} isSelected={isSelected} label={`生成中：${title}`}>
      <span className={styles.picture} aria-hidden>
        <span className={styles.recording} />
      </span>
      <div className={styles.facts}>
        <strong className="cx-cut cx-title">{title}</strong>
        <div className={styles.tags}>
          <span className={styles.rec}>
            REC <ElapsedClock since={songStartedAt(song)} />
          </span>
          <Tag>{engineShortName(song.engine)}</Tag>
          <Tag>{waitsFor || song.phase || `正在${kindLabel(song.kind)}`}</Tag>
          {steps.length > 1 && (
            <Tag>
              第 {Math.min(current + 1, steps.length)}/{steps.length} 步
            </Tag>
          )}
        </div>
      </div>
      <div className={styles.actions}>
        <Tooltip content="重新编辑">
          <IconButton label="重新编辑" onClick={() => actions.reEdit(song)}>
            <PencilLine />
          </IconButton>
        </Tooltip>
        <Button size="sm" variant="ghost" onClick={cancel}>
          取消
        </Button>
      </div>
    </SongRow>
  );
});
