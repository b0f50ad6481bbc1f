import { MicVocal } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { IconButton } from '@/kit/controls/IconButton';
import { Popover } from '@/kit/overlays/Popover';
import { Tooltip } from '@/kit/overlays/Tooltip';
import { songTitle } from '../model/labels';
import type { MusicWork } from '../model/musicWork';
import styles from './player.module.css';

/** The words of the song that plays. */
export function LyricsButton({ song }: { song: Pick<MusicWork, 'title' | 'lyrics' | 'instrumental'> }) {
  const [anchor, setAnchor] = useState<HTMLButtonElement | null>(null);
  const [isOpen, setOpen] = useState(false);
  const lyrics = song.instrumental ? '' : song.lyrics.trim();
  const missing = song.instrumental ? '纯音乐，没有歌词' : '这首作品没有歌词';
  return (
    <>
      <Tooltip content={lyrics ? (isOpen ? '收起歌词' : '查看歌词') : missing}>
        <IconButton
          ref={setAnchor}
          label="歌词"
          disabled={!lyrics}
          active={isOpen}
          aria-haspopup="dialog"
          aria-expanded={isOpen}
          onClick={() => setOpen(!isOpen)}
        >
          <MicVocal />
        </IconButton>
      </Tooltip>
      <Popover
        open={isOpen && lyrics !== ''}
        anchorEl={anchor}
        placement="top"
        align="end"
        className="cx-panel"
        onClose={() => setOpen(false)}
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
