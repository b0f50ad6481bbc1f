import { Download, Ellipsis, Pause, Play } from 'lucide-react';
import { useState } from 'react';
import { clockText } from '@/common/timeTexts';
import { IconButton } from '@/kit/controls/IconButton';
import { DropdownMenu } from '@/kit/overlays/DropdownMenu';
import { Tooltip } from '@/kit/overlays/Tooltip';
import type { TtsHistoryEntry } from '../records';
import { scriptBodyOf } from '../script/plainScript';
import { downloadSpeech } from '../shell/downloadSpeech';
import styles from './history.module.css';
import { speechTitle } from './speechTitle';
import { useHistoryMenu } from './useHistoryMenu';

interface HistoryItemProps {
  entry: TtsHistoryEntry;
  voiceName: string;
  playing: boolean;
  onTogglePlay(): void;
  onApplied(): void;
}

export const formatClockTime = (time: number): string => clockText(new Date(time));

export function HistoryItem({ entry, voiceName, playing, onTogglePlay, onApplied }: HistoryItemProps) {
  const { audioUrl, createdAt } = entry;
  const [anchor, setAnchor] = useState<HTMLElement | null>(null);
  const body = scriptBodyOf(entry);
  return (
    <article className={styles.item} data-playing={playing || undefined}>
      <Tooltip content={<span className={styles.whole}>{body}</span>} placement="left" delay={300}>
        <button
          type="button"
          className={styles.play}
          disabled={!audioUrl}
          aria-label={`${playing ? '暂停' : '试听'} ${[...body].slice(0, 20).join('')}`}
          onClick={onTogglePlay}
        >
          <span className={styles.sign}>{playing ? <Pause size={14} /> : <Play size={14} />}</span>
          <span className={`cx-cut ${styles.text}`}>{body}</span>
          <small className="cx-cut cx-fine">
            {formatClockTime(createdAt)}
            {voiceName && ` · ${voiceName}`}
          </small>
        </button>
      </Tooltip>
      <IconButton
        size="sm"
        label="下载"
        title="下载"
        disabled={!audioUrl}
        onClick={() => void downloadSpeech(audioUrl, speechTitle(entry))}
      >
        <Download />
      </IconButton>
      <IconButton
        size="sm"
        label="更多"
        title="更多"
        active={anchor !== null}
        aria-haspopup="menu"
        onClick={({ currentTarget }) => setAnchor(anchor ? null : currentTarget)}
      >
        <Ellipsis />
      </IconButton>
      {anchor && (
        <EntryMenu entry={entry} anchor={anchor} onApplied={onApplied} onClose={() => setAnchor(null)} />
      )}
    </article>
  );
}

interface EntryMenuProps extends Pick<HistoryItemProps, 'entry' | 'onApplied'> {
  anchor: HTMLElement;
  onClose(): void;
}

function EntryMenu({ entry, anchor, onApplied, onClose }: EntryMenuProps) {
  const items = useHistoryMenu(entry, onApplied);
  return (
    <DropdownMenu open anchorEl={anchor} align="end" aria-label="更多操作" items={items} onClose={onClose} />
  );
}
