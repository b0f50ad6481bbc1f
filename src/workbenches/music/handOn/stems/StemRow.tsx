import { AudioLines, Music2, Pause, Piano, Play } from 'lucide-react';
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { Checkbox } from '@/kit/controls/Checkbox';
import { IconButton } from '@/kit/controls/IconButton';
import type { MenuItem } from '@/kit/overlays/MenuList';
import { MoreMenu } from '@/kit/overlays/MoreMenu';
import { Tooltip } from '@/kit/overlays/Tooltip';
import { claimActiveAudio, releaseActiveAudio } from '@/storage/media/playback/activeAudio';
import { formatSongTime } from '../../model/labels';
import { ProgressSlider } from '../../player/ProgressSlider';
import type { StemItem } from './stemItems';
import styles from './stems.module.css';

export interface StemActions {
  download(item: StemItem): void;
  insert(item: StemItem): void;
  /** Given where the library's dialog can open. */
  saveToLibrary?(item: StemItem): void;
}

interface StemRowProps {
  item: StemItem;
  actions: StemActions;
  /** Whether this track was the last one to be heard. */
  isActive: boolean;
  isPlaying: boolean;
  onToggle(): void;
  /** The track fell silent by itself, or because something else sounds. */
  onStop(): void;
  /** The track has played to its end. */
  onEnd(): void;
  onFailure(): void;
  /** Given while the user chooses tracks. */
  selection?: { isChosen: boolean; choose(isChosen: boolean): void };
}

function useStemSound({ item, isPlaying, onStop, onFailure }: StemRowProps) {
  const audio = useRef<HTMLAudioElement>(null);
  const [url, setUrl] = useState(item.url);
  const stop = useEffectEvent(onStop);
  const fail = useEffectEvent(onFailure);

  useEffect(() => {
    if (!isPlaying) return;
    let isWanted = true;
    const silence = () => stop();
    async function play() {
      if (!url) {
        const file = await item.read();
        if (isWanted) setUrl(URL.createObjectURL(file));
        return;
      }
      claimActiveAudio(silence);
      await audio.current?.play();
    }
    play().catch(error => isWanted && error?.name !== 'AbortError' && fail());
    const element = audio.current;
    return () => {
      isWanted = false;
      releaseActiveAudio(silence);
      element?.pause();
    };
  }, [isPlaying, url, item]);

  useEffect(() => {
    if (url?.startsWith('blob:')) return () => URL.revokeObjectURL(url);
  }, [url]);
  return { audio, url };
}

export function StemRow(props: StemRowProps) {
  const { item, isActive, isPlaying, onToggle, onEnd, onFailure, selection } = props;
  const { audio, url } = useStemSound(props);
  const [time, setTime] = useState(0);
  const [duration, setDuration] = useState(0);
  const Icon = item.isMidi ? Piano : isPlaying ? AudioLines : Music2;
  const [elapsed, total] = [formatSongTime(time), formatSongTime(duration || undefined)];
  const listenLabel = isPlaying ? '暂停试听' : '试听';
  return (
    <li className={styles.item}>
      <div className={`cx-row ${styles.row}`}>
        {selection ? (
          <Checkbox aria-label={item.name} checked={selection.isChosen} onChange={selection.choose} />
        ) : (
          <Icon size={16} aria-hidden data-playing={isPlaying || undefined} />
        )}
        <span className="cx-grow cx-cut">{item.name}</span>
        <span className={styles.format}>{item.extension.toUpperCase()}</span>
        {duration > 0 && <span className={styles.time}>{total}</span>}
        {!item.isMidi && (
          <Tooltip content={listenLabel}>
            <IconButton size="sm" label={listenLabel} onClick={onToggle}>
              {isPlaying ? <Pause /> : <Play />}
            </IconButton>
          </Tooltip>
        )}
        <StemMenu {...props} />
      </div>
      {!item.isMidi && isActive && !selection && (
        <div className={`cx-row ${styles.progress}`}>
          <span>{elapsed}</span>
          <ProgressSlider
            value={time}
            total={duration}
            disabled={duration === 0}
            label={`${item.name}试听进度`}
            valueText={`${elapsed} / ${total}`}
            onSeek={value => {
              if (audio.current) audio.current.currentTime = value;
              setTime(value);
            }}
          />
          <span>{total}</span>
        </div>
      )}
      {!item.isMidi && (
        // biome-ignore lint/a11y/useMediaCaption: a track of a song.
        <audio
          ref={audio}
          src={url}
          preload="metadata"
          onLoadedMetadata={({ currentTarget: { duration: length } }) =>
            Number.isFinite(length) && length > 0 && setDuration(length)
          }
          onTimeUpdate={({ currentTarget }) => setTime(currentTarget.currentTime)}
          onEnded={() => {
            setTime(0);
            onEnd();
          }}
          onError={() => isPlaying && onFailure()}
        />
      )}
    </li>
  );
}

function StemMenu({ item, actions }: Pick<StemRowProps, 'item' | 'actions'>) {
  const { download, insert, saveToLibrary } = actions;
  const items: MenuItem[] = [{ key: 'download', label: '下载', onSelect: () => download(item) }];
  if (!item.isMidi) {
    items.push({ key: 'insert', label: '插入画布', onSelect: () => insert(item) });
    if (saveToLibrary)
      items.push({ key: 'library', label: '存入资产库', onSelect: () => saveToLibrary(item) });
  }
  return (
    <Tooltip content="更多操作">
      <MoreMenu size="sm" label={`${item.name}更多操作`} items={items} />
    </Tooltip>
  );
}
