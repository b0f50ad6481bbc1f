import { useEffect } from 'react';
import { LyricsRewriteDialog } from '../compose/LyricsRewriteDialog';
import type { MusicWork } from '../model/musicWork';
import type { MusicWorkbenchActions, MusicWorkbenchState } from '../state/records';
import { DeleteSongDialog } from '../wall/DeleteSongDialog';

interface SongModalHostProps {
  state: MusicWorkbenchState;
  actions: MusicWorkbenchActions;
  songs: readonly MusicWork[];
  nodeId: string;
}

/** The dialogs about one song. They close with it. */
export function SongModalHost({ state, actions, songs }: SongModalHostProps) {
  const { modal } = state;
  const id = modal && 'id' in modal ? modal.id : undefined;
  const song = songs.find(record => record.id === id);
  const isLost = id !== undefined && !song;
  const { closeModal } = actions;
  useEffect(() => {
    if (isLost) closeModal();
  }, [isLost, closeModal]);

  if (!song) return null;
  switch (modal?.kind) {
    case 'delete':
      return <DeleteSongDialog key={song.id} record={song} state={state} actions={actions} />;
    case 'lyrics':
      return <LyricsRewriteDialog key={song.id} record={song} actions={actions} onClose={closeModal} />;
    default:
      return null;
  }
}
