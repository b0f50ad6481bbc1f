import { PencilLine } from 'lucide-react';
import { Button } from '@/kit/controls/Button';
import { SongErrorCard } from '../../handOn/failure/SongErrorCard';
import { failedSongNote } from '../../handOn/failure/songFailure';
import { engineName } from '../../model/engines';
import { formatSongDate, songTitle } from '../../model/labels';
import { useSongJobActions } from '../actions/useSongJobActions';
import { PromptSection } from './DetailSection';
import styles from './drawer.module.css';
import type { PanelProps } from './SongDetailDrawer';

export function SongFailedPanel({ song, actions }: PanelProps) {
  const { retry, retrying, remove } = useSongJobActions(song, actions, true);
  return (
    <>
      <SongErrorCard song={song} retry={retry} retrying={retrying} onDismiss={remove} />
      <h4>{songTitle(song)}</h4>
      <p className={styles.meta}>
        {engineName(song.engine)} · {formatSongDate(song.createdAt)}
      </p>
      <p className={styles.note}>{failedSongNote}</p>
      <Button variant="secondary" iconLeft={<PencilLine />} onClick={() => actions.reEdit(song)}>
        重新编辑
      </Button>
      <PromptSection prompt={song.prompt} />
    </>
  );
}
