import { useEffect } from 'react';
import { LyricsRewriteDialog } from '../compose/LyricsRewriteDialog';
import { InsertSongDialog } from '../handOn/insert/InsertSongDialog';
import { LibrarySaveProvider } from '../handOn/library/LibrarySaveProvider';
import { SongStemsDialog } from '../handOn/stems/SongStemsDialog';
import type { MusicWork } from '../model/musicWork';
import type { MusicWorkbenchActions, MusicWorkbenchState } from '../state/musicWorkbench';
import { DeleteSongDialog } from '../wall/DeleteSongDialog';

interface SongModalHostProps {
  state: MusicWorkbenchState;
  actions: MusicWorkbenchActions;
  songs: readonly MusicWork[];
  nodeId: string;
}

/** The dialogs about one song. They close with it. */
export function SongModalHost({ state, actions, songs, nodeId }: SongModalHostProps) {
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
    case 'insert':
      return <InsertSongDialog key={song.id} record={song} nodeId={nodeId} onClose={closeModal} />;
    case 'stems':
      return (
        <LibrarySaveProvider>
          <SongStemsDialog key={song.id} record={song} nodeId={nodeId} onClose={closeModal} />
        </LibrarySaveProvider>
      );
    default:
      return null;
  }
}
