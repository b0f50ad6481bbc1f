import { CircleAlert, PencilLine } from 'lucide-react';
import { memo } from 'react';
import { IconButton } from '@/kit/controls/IconButton';
import { Tooltip } from '@/kit/overlays/Tooltip';
import { SongErrorCard } from '../../handOn/failure/SongErrorCard';
import { engineShortName } from '../../model/engines';
import { formatSongDate, kindLabel, songTitle } from '../../model/labels';
import { useSongJobActions } from '../actions/useSongJobActions';
import styles from './rows.module.css';
import { SongRow, type SongRowProps, Tag } from './SongRow';

export const FailedSongRow = memo(function FailedSongRow({ song, actions, isSelected }: SongRowProps) {
  const { retry, retrying, remove } = useSongJobActions(song, actions, isSelected);
  const title = songTitle(song);
  return (
    <SongRow song={song} actions={actions} isSelected={isSelected} label={`生成失败：${title}`}>
      <span className={styles.picture} aria-hidden>
        <CircleAlert size={18} className={styles.failed} />
      </span>
      <div className={styles.facts}>
        <strong className="cx-cut cx-title">{title}</strong>
        <div className={styles.tags}>
          <span className={styles.failed}>生成失败</span>
          <Tag>{engineShortName(song.engine)}</Tag>
          <Tag>{kindLabel(song.kind)}</Tag>
          <span>{formatSongDate(song.createdAt)}</span>
        </div>
      </div>
      <div className={styles.actions}>
        <Tooltip content="重新编辑">
          <IconButton label="重新编辑" onClick={() => actions.reEdit(song)}>
            <PencilLine />
          </IconButton>
        </Tooltip>
      </div>
      <div className={styles.below}>
        <SongErrorCard compact song={song} retry={retry} retrying={retrying} onDismiss={remove} />
      </div>
    </SongRow>
  );
});
