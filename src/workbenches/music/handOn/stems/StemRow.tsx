/*
 * Renders one track of a split song as a list row with its play button, menu and progress slider.
 * The parent decides which row is active through `isActive` and `onActive`, while the row itself
 * keeps the audio element and the URL it plays. A press on play first makes the row active, then
 * plays a known URL at once. Without one, the packed file is read and turned into a blob URL, and
 * the audio element starts by its own `autoPlay` if the row is still active by then.
 */
import { AudioLines, Music2, Pause, Piano, Play } from 'lucide-react';
import { useEffect, useState } from 'react';
import { usePlayback, useSoleSound } from '@/canvas/nodes/players/usePlayback';
import { Checkbox } from '@/kit/controls/Checkbox';
import { IconButton } from '@/kit/controls/IconButton';
import { toast } from '@/kit/dialogs/toast';
import type { MenuItem } from '@/kit/overlays/MenuList';
import { MoreMenu } from '@/kit/overlays/MoreMenu';
import { Tooltip } from '@/kit/overlays/Tooltip';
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
  /**
   * False is sent when the track ends, when it fails and when a wait for unpacking is called off.
   * A pause doesn't send it, so the slider stays where it was.
   */
  onActive(isActive: boolean): void;
  /** Given while the user chooses tracks. */
  selection?: { isChosen: boolean; choose(isChosen: boolean): void };
}

export function StemRow({ item, actions, isActive, onActive, selection }: StemRowProps) {
  const [audio, setAudio] = useState<HTMLAudioElement | null>(null);
  // Only the first `item.url` is taken. The state stays undefined for a packed track until
  // `listen` has read it.
  const [url, setUrl] = useState(item.url);
  useEffect(() => {
    // A blob URL keeps its file in memory until it is revoked, so this happens when the URL
    // changes or the row goes.
    if (url?.startsWith('blob:')) return () => URL.revokeObjectURL(url);
  }, [url]);
  const { isPlaying, time, duration, seek } = usePlayback(audio);
  // Who scrolls on to the lyrics, or to other tracks, still hears this one.
  useSoleSound(audio, document.body);
  /** Out of an archive, a track comes only after a while. */
  const isAwaited = isActive && !url;
  // Waiting counts as on, so the button already offers a pause and a second press can call the
  // wait off.
  const isOn = isPlaying || isAwaited;

  // A broken file can be reported twice, by the rejected `play()` and by the element's error
  // event. Either way the toast has the same id.
  function fail() {
    onActive(false);
    toast.error('试听失败：音轨文件无法读取，请重新分离', { id: item.key });
  }
  async function listen() {
    // The read isn't stopped. When its file arrives, `autoPlay` is false, so the track loads
    // silently and the next press plays it at once.
    if (isAwaited) return onActive(false);
    if (isPlaying) return audio?.pause();
    onActive(true);
    try {
      // Without `await` a rejected `play()` would get past the catch below.
      if (url) return await audio?.play();
      const file = await item.read();
      // The row may be gone, or have the sound from the press before.
      if (audio?.isConnected && !audio.src) setUrl(URL.createObjectURL(file));
    } catch (error) {
      // Paused before it began.
      if (!(error instanceof DOMException && error.name === 'AbortError')) fail();
    }
  }
  const Icon = item.isMidi ? Piano : isOn ? AudioLines : Music2;
  // A duration of 0 means that none is known yet, and goes to the formatter as undefined.
  const [elapsed, total] = [formatSongTime(time), formatSongTime(duration || undefined)];
  const listenLabel = isOn ? '暂停试听' : '试听';
  return (
    <li className={styles.item}>
      <div className={`cx-row ${styles.row}`}>
        {selection ? (
          <Checkbox aria-label={item.name} checked={selection.isChosen} onChange={selection.choose} />
        ) : (
          <Icon size={16} aria-hidden data-playing={isOn || undefined} />
        )}
        <span className="cx-grow cx-cut">{item.name}</span>
        <span className={styles.format}>{item.extension.toUpperCase()}</span>
        {duration > 0 && <span className={styles.time}>{total}</span>}
        {!item.isMidi && (
          <Tooltip content={listenLabel}>
            <IconButton size="sm" label={listenLabel} onClick={listen}>
              {isOn ? <Pause /> : <Play />}
            </IconButton>
          </Tooltip>
        )}
        <StemMenu item={item} actions={actions} />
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
            onSeek={seek}
          />
          <span>{total}</span>
        </div>
      )}
      {!item.isMidi && (
        // biome-ignore lint/a11y/useMediaCaption: a track of a song.
        <audio
          ref={setAudio}
          src={url}
          preload="metadata"
          // An unpacked track is there only now, and the user may have turned to another.
          autoPlay={!item.url && isActive}
          onEnded={() => onActive(false)}
          onError={() => isActive && fail()}
        />
      )}
    </li>
  );
}

/**
 * Notes can only be downloaded. The canvas and the library are offered for sound alone.
 */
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
