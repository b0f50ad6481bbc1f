import { createStore, type StoreApi } from 'zustand/vanilla';
import { startBurstHistory } from '@/canvas/model/history/burstHistory';
import type { TextModelUse } from '@/generation/panels/textModelChoice';
import { readStoredDraft, type SongDraft, storeDraft } from './songDraft';

/** The undo history of one text field. */
export interface FieldHistory {
  canUndo: StoreApi<boolean>;
  undo(): void;
  redo(): void;
  /** Makes a step of its own of the changes in `write`. */
  step(label: string, write: () => void): void;
}

export type TextFieldName = 'prompt' | 'style' | 'title' | 'lyrics';

export interface ComposerDraft {
  store: StoreApi<SongDraft>;
  histories: Readonly<Record<TextFieldName, FieldHistory>>;
  /** The texts that models are writing for the draft. Nothing is ordered until they are done. */
  writing: StoreApi<readonly TextModelUse[]>;
}

function startFieldHistory(store: StoreApi<SongDraft>, names: readonly (keyof SongDraft)[]): FieldHistory {
  const canUndo = createStore(() => false);
  const history = startBurstHistory<Partial<SongDraft>>({
    read: () => Object.fromEntries(names.map(name => [name, store.getState()[name]])),
    apply: snapshot => store.setState(snapshot),
    armMs: 0,
    onAvailability: availability => canUndo.setState(availability.canUndo, true),
  });
  store.subscribe(history.notice);
  return {
    canUndo,
    undo: history.undo,
    redo: history.redo,
    step(label, write) {
      history.nameNext(label);
      write();
    },
  };
}

/** The draft for which a text is still being written, though its workbench may have closed: that text is paid for. */
let awaited: ComposerDraft | undefined;

/** The draft as it was left, and what undoes changes of its texts. */
export const openComposerDraft = (): ComposerDraft => awaited ?? createComposerDraft();

function createComposerDraft(): ComposerDraft {
  const store = createStore(() => readStoredDraft().draft);
  store.subscribe(draft => storeDraft({ draft }));
  const writing = createStore((): readonly TextModelUse[] => []);
  writing.subscribe(uses => {
    awaited = uses.length > 0 ? opened : undefined;
  });
  const opened: ComposerDraft = {
    store,
    writing,
    histories: {
      prompt: startFieldHistory(store, ['prompt']),
      style: startFieldHistory(store, ['style']),
      title: startFieldHistory(store, ['title']),
      // Words of the reference give way to the user's own as soon as these change, and come back with them.
      lyrics: startFieldHistory(store, ['lyrics', 'keepLyrics']),
    },
  };
  return opened;
}
