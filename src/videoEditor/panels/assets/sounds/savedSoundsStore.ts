/*
 * Holds the saved sounds in memory and keeps them in step with the editor's storage. Loading,
 * saving, removing and clearing all go through `store`, which waits for the change and then reads
 * the whole list back. Failures are caught there, so callers see them in `savedSoundsError` and
 * not as rejected promises.
 */
import { create } from 'zustand';
import { errorMessage } from '@/common/errors';
import { editorStorage } from '../../../storage/editorStorage';
import type { SavedSound } from '../../../storage/records';
import { toast } from '../../../ui/toast';
import { soundsLog } from '../log';
import type { SoundEffect } from './soundsStore';

interface SavedSoundsState {
  savedSounds: readonly SavedSound[];
  isSavedSoundsLoaded: boolean;
  /** The message of the last operation, when it failed. */
  savedSoundsError: string | null;
  loadSavedSounds(): Promise<void>;
  isSoundSaved(soundId: number): boolean;
  toggleSavedSound(soundEffect: SoundEffect): Promise<void>;
  clearSavedSounds(): Promise<void>;
}

/** The user's favourites, for all projects. */
export const useSavedSoundsStore = create<SavedSoundsState>((set, get) => {
  /** Shows what the storage holds after the work. */
  async function store(work: Promise<void> | undefined, failure: string, logLine: string) {
    try {
      // The caller has already started the work; for a plain load it is undefined and the await
      // passes straight on.
      await work;
      const { sounds } = await editorStorage.loadSavedSounds();
      set({ savedSounds: sounds, isSavedSoundsLoaded: true, savedSoundsError: null });
    } catch (error) {
      soundsLog.error(logLine, error);
      // The list and the loaded flag stay as they were, so a failed removal leaves the sound on
      // show.
      set({ savedSoundsError: errorMessage(error, failure) });
      // Only a change gets a toast. A failed load has no `work`, and its message stays in the
      // state for the list to show.
      if (work) toast.error(failure);
    }
  }

  return {
    savedSounds: [],
    isSavedSoundsLoaded: false,
    savedSoundsError: null,
    async loadSavedSounds() {
      if (!get().isSavedSoundsLoaded)
        await store(undefined, '加载已收藏音效失败', 'Failed to load saved sounds:');
    },
    isSoundSaved: soundId => get().savedSounds.some(({ id }) => id === soundId),
    // The list in memory decides the direction: a sound found there is removed, any other is
    // saved.
    toggleSavedSound: soundEffect =>
      get().isSoundSaved(soundEffect.id)
        ? store(
            editorStorage.removeSavedSound({ soundId: soundEffect.id }),
            '移除音效失败',
            'Failed to remove sound:',
          )
        : store(editorStorage.saveSoundEffect({ soundEffect }), '保存音效失败', 'Failed to save sound:'),
    clearSavedSounds: () =>
      store(editorStorage.clearSavedSounds(), '清空已保存音效失败', 'Failed to clear saved sounds:'),
  };
});
