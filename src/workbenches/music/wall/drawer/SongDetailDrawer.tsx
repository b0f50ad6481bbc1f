import { X } from 'lucide-react';
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { IconButton } from '@/kit/controls/IconButton';
import { drafts } from '@/kit/drafts';
import { isComposingKey } from '@/kit/keys';
import type { MusicWork } from '../../model/musicWork';
import type { MusicWorkbenchActions, MusicWorkbenchState } from '../../state/musicWorkbench';
import styles from './drawer.module.css';
import { SongDetailPanel } from './SongDetailPanel';
import { SongFailedPanel } from './SongFailedPanel';
import { SongGeneratingPanel } from './SongGeneratingPanel';
import { songTitleDraft } from './SongTitleEditor';

export interface PanelProps {
  song: MusicWork;
  state: MusicWorkbenchState;
  actions: MusicWorkbenchActions;
  nodeId: string;
}

interface SongDetailDrawerProps extends Omit<PanelProps, 'song'> {
  songs: readonly MusicWork[];
}

const panels = { generating: SongGeneratingPanel, failed: SongFailedPanel, done: SongDetailPanel };
const eyebrows = { generating: 'REC · 生成中', failed: '生成失败', done: 'Track · 作品详情' };

/** Shows the chosen song's details over the wall's right side. */
export function SongDetailDrawer({ state, actions, songs, nodeId }: SongDetailDrawerProps) {
  const { drawerOpen, selectedId, modal, renamingId } = state;
  const shown = drawerOpen ? songs.find(({ id }) => id === selectedId) : undefined;
  const isOpen = shown !== undefined;
  // The drawer still shows its song while it slides out.
  const [last, setLast] = useState(shown);
  if (shown && shown !== last) setLast(shown);
  const song = shown ?? last;

  const isLost = drawerOpen && !shown;
  const panel = useRef<HTMLElement>(null);
  const { closeDrawer } = actions;
  useEffect(() => {
    if (isLost) closeDrawer();
  }, [isLost, closeDrawer]);

  const takeEscape = useEffectEvent((event: KeyboardEvent) => {
    if (event.key !== 'Escape' || isComposingKey(event) || modal) return;
    const { target } = event;
    // Menus and dialogs that were opened from here have an Escape of their own, until they leave the page.
    const workbench = panel.current?.closest('[role="dialog"]');
    const isOurs =
      target === document.body ||
      (target instanceof Element && (workbench?.contains(target) || target.closest('.cx-modal:not(.show)')));
    if (!isOurs) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    if (!renamingId) return actions.closeDrawer();
    drafts.remove(songTitleDraft(renamingId));
    actions.endRename();
  });
  useEffect(() => {
    if (!isOpen) return;
    const listener = (event: KeyboardEvent) => takeEscape(event);
    document.addEventListener('keydown', listener, true);
    return () => document.removeEventListener('keydown', listener, true);
  }, [isOpen]);

  if (!song) return null;
  const Panel = panels[song.status];
  return (
    <aside
      ref={panel}
      aria-label="作品详情"
      aria-hidden={!isOpen}
      inert={!isOpen}
      data-open={isOpen}
      className={`cx-panel ${styles.drawer}`}
    >
      <header className={styles.head} data-status={song.status}>
        {eyebrows[song.status]}
        <IconButton label="关闭作品详情" size="sm" onClick={actions.closeDrawer}>
          <X />
        </IconButton>
      </header>
      <div key={song.id} className={styles.body}>
        <Panel song={song} state={state} actions={actions} nodeId={nodeId} />
      </div>
    </aside>
  );
}
