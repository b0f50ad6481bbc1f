import { MicVocal } from 'lucide-react';
import { useEffect, useRef } from 'react';
import { IconButton } from '@/kit/controls/IconButton';
import { Popover } from '@/kit/overlays/Popover';
import { Tooltip } from '@/kit/overlays/Tooltip';
import { usePopoverButton } from '@/kit/overlays/usePopoverButton';
import { songTitle } from '../model/labels';
import type { MusicWork } from '../model/musicWork';
import styles from './player.module.css';

/** The words of the song that plays. */
export function LyricsButton({ song }: { song: Pick<MusicWork, 'title' | 'lyrics' | 'instrumental'> }) {
  const { button, popover } = usePopoverButton('dialog');
  const lyrics = song.instrumental ? '' : song.lyrics.trim();
  const missing = song.instrumental ? '纯音乐，没有歌词' : '这首作品没有歌词';
  return (
    <>
      <Tooltip content={lyrics ? (popover.open ? '收起歌词' : '查看歌词') : missing}>
        <IconButton {...button} label="歌词" disabled={!lyrics} active={popover.open}>
          <MicVocal />
        </IconButton>
      </Tooltip>
      <Popover
        {...popover}
        open={popover.open && lyrics !== ''}
        placement="top"
        align="end"
        className="cx-panel"
      >
        <LyricsPage title={songTitle(song)} lyrics={lyrics} />
      </Popover>
    </>
  );
}

function LyricsPage({ title, lyrics }: { title: string; lyrics: string }) {
  const page = useRef<HTMLDivElement>(null);
  useEffect(() => {
    // The popover has no place before its first frame, and a page would scroll to it.
    const frame = requestAnimationFrame(() => page.current?.focus({ preventScroll: true }));
    return () => cancelAnimationFrame(frame);
  }, []);
  return (
    <div ref={page} role="dialog" aria-label={`${title} · 歌词`} tabIndex={-1} className={styles.lyrics}>
      <header>
        <strong>{title}</strong>
        歌词
      </header>
      <p>{lyrics}</p>
    </div>
  );
}
