import { FolderPlus, Pause, Play, WandSparkles } from 'lucide-react';
import { memo, useState } from 'react';
import { classNames } from '@/kit/classNames';
import { Button } from '@/kit/controls/Button';
import { IconButton } from '@/kit/controls/IconButton';
import { Tooltip } from '@/kit/overlays/Tooltip';
import { MusicCoverArt } from '../../handOn/cover/MusicCoverArt';
import { useSongLibrarySave } from '../../handOn/library/LibrarySaveProvider';
import { engineShortName } from '../../model/engines';
import { formatSongDate, formatSongTime, kindLabel, songTitle } from '../../model/labels';
import { SongMoreButton } from '../actions/SongMoreButton';
import styles from './rows.module.css';
import { SongRow, type SongRowProps, Tag } from './SongRow';

export const DoneSongRow = memo(function DoneSongRow(props: SongRowProps) {
  const { song, actions, isSelected, isOnAir, isPlaying } = props;
  const saveToLibrary = useSongLibrarySave(song);
  const [isMenuOpen, setMenuOpen] = useState(false);
  const title = songTitle(song);
  const style = song.style.trim();
  const playLabel = isPlaying ? '暂停' : '播放';
  return (
    <SongRow
      song={song}
      actions={actions}
      isSelected={isSelected}
      label={title}
      className={classNames(isOnAir && styles.onAir, isMenuOpen && styles.menuOpen)}
    >
      <Tooltip content={playLabel}>
        <button
          type="button"
          aria-label={playLabel}
          className={styles.picture}
          onClick={() => (isPlaying ? actions.setPlaying(false) : actions.play(song.id))}
        >
          <MusicCoverArt cover={song.cover} className={styles.cover} />
          {isPlaying ? <Pause size={16} aria-hidden /> : <Play size={16} aria-hidden />}
        </button>
      </Tooltip>
      <div className={styles.facts}>
        <strong className="cx-cut cx-title">{title}</strong>
        <div className={styles.tags}>
          <Tag>{engineShortName(song.engine)}</Tag>
          <Tag>{kindLabel(song.kind)}</Tag>
          <Tag>{song.instrumental ? '纯音乐' : '人声'}</Tag>
          {style && <Tag title={style}>{style}</Tag>}
          <span>{formatSongTime(song.durationSec)}</span>
          <span>{formatSongDate(song.createdAt)}</span>
        </div>
      </div>
      <div className={styles.actions}>
        <Button
          size="sm"
          variant="ghost"
          iconLeft={<WandSparkles />}
          onClick={() => actions.remixFrom(song.id)}
        >
          改编音乐
        </Button>
        {saveToLibrary && (
          <Tooltip content="存入资产库">
            <IconButton label="加入资产" onClick={saveToLibrary}>
              <FolderPlus />
            </IconButton>
          </Tooltip>
        )}
        <SongMoreButton song={song} actions={actions} isLed onOpenChange={setMenuOpen} />
      </div>
    </SongRow>
  );
});
