import { createStore, type StoreApi } from 'zustand/vanilla';
import { startBurstHistory } from '@/canvas/model/history/burstHistory';
import { readStoredDraft, type SongDraft } from './songDraft';

/** The undo history of one text field. */
export interface FieldHistory {
  canUndo: StoreApi<boolean>;
  undo(): void;
  redo(): void;
  /** What `write` changes is a step of its own. */
  step(label: string, write: () => void): void;
}

export type TextFieldName = 'prompt' | 'style' | 'title' | 'lyrics';

export interface ComposerDraft {
  store: StoreApi<SongDraft>;
  histories: Readonly<Record<TextFieldName, FieldHistory>>;
  /** The reference of the last time. */
  lastReferenceId: string | null;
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

/** The draft as it was left, and what undoes changes of its texts. It lives as long as the workbench. */
export function createComposerDraft(): ComposerDraft {
  const { draft, remixSourceId } = readStoredDraft();
  const store = createStore(() => draft);
  return {
    store,
    lastReferenceId: remixSourceId,
    histories: {
      prompt: startFieldHistory(store, ['prompt']),
      style: startFieldHistory(store, ['style']),
      title: startFieldHistory(store, ['title']),
      // Words of the reference give way to the user's own as soon as these change, and come back with them.
      lyrics: startFieldHistory(store, ['lyrics', 'keepLyrics']),
    },
  };
}
