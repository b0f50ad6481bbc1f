import { createContext, type ReactNode, useContext, useMemo } from 'react';
import { toast } from '@/kit/dialogs/toast';
import { zLayers } from '@/kit/zLayers';
import { useSaveToLibraryDialog } from '@/library/saving/useSaveToLibraryDialog';
import { songTitle } from '../../model/labels';
import { isPlayable, isRemoteOnly, type MusicAudioRef, type MusicWork } from '../../model/musicWork';
import { remoteAudioWarning } from '../export/remoteAudio';

export type SaveAudio = (audio: MusicAudioRef, name: string) => void;

const LibrarySaveContext = createContext<SaveAudio | undefined>(undefined);

/** Lets what is inside save sounds into the asset library, and shows the dialog for it. */
export function LibrarySaveProvider({ children }: { children: ReactNode }) {
  const { open, dialog } = useSaveToLibraryDialog({
    zIndex: zLayers.SUB_SCRIM,
    onDone: ({ name, error }) =>
      error ? toast.error(`存入资产库失败：${error}`) : toast.success(`已存入资产库：「${name}」`),
  });
  const save = useMemo<SaveAudio>(
    () => (audio, name) => {
      if (isRemoteOnly(audio)) toast.warning(remoteAudioWarning);
      open({ url: audio.assetUrl, type: 'audio', name, category: '音频' });
    },
    [open],
  );
  return (
    <LibrarySaveContext value={save}>
      {children}
      {dialog}
    </LibrarySaveContext>
  );
}

/** The way into the library; nothing outside a provider, where no such action shows. */
export const useLibraryAudioSave = (): SaveAudio | undefined => useContext(LibrarySaveContext);

/** Offers to keep a song in the library; nothing when it has no sound. */
export function useSongLibrarySave(song: MusicWork): (() => void) | undefined {
  const save = useLibraryAudioSave();
  return save && isPlayable(song) ? () => save(song.audio, songTitle(song)) : undefined;
}
