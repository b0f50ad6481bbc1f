import { createStore, type StoreApi } from 'zustand/vanilla';
import { startBurstHistory } from '@/canvas/model/history/burstHistory';
import type { TextModelUse } from '@/generation/panels/textModelChoice';
import { type FormPage, readStoredDraft, type SongDraft, storeDraft, type TextFieldName } from './songDraft';

/** The undo history of one text field. */
export interface FieldHistory {
  canUndo: StoreApi<boolean>;
  undo(): void;
  redo(): void;
  /** Makes a step of its own of the changes in `write`. */
  step(label: string, write: () => void): void;
}

export type FieldHistories = Readonly<Record<TextFieldName, FieldHistory>>;

export interface ComposerDraft {
  store: StoreApi<SongDraft>;
  /** Each form undoes what it shows. */
  histories: Readonly<Record<FormPage, FieldHistories>>;
  /** The texts that models are writing for the draft. Nothing is ordered until they are done. */
  writing: StoreApi<readonly TextModelUse[]>;
}

function startFieldHistory(store: StoreApi<SongDraft>, name: TextFieldName, page: FormPage): FieldHistory {
  const canUndo = createStore(() => false);
  const isRemix = page === 'remix';
  const history = startBurstHistory({
    read() {
      const { [name]: text, keepLyrics, ofReference } = store.getState();
      // Words of the reference give way to the user's own as soon as these change, and come back with them.
      return { text, ...(isRemix && { lent: ofReference[name], ...(name === 'lyrics' && { keepLyrics }) }) };
    },
    apply: ({ text, lent, ...options }) =>
      store.setState(({ ofReference: { [name]: _, ...others } }) => ({
        [name]: text,
        ...options,
        ...(isRemix && { ofReference: lent === undefined ? others : { ...others, [name]: lent } }),
      })),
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

const startHistories = (store: StoreApi<SongDraft>, page: FormPage): FieldHistories => ({
  prompt: startFieldHistory(store, 'prompt', page),
  style: startFieldHistory(store, 'style', page),
  title: startFieldHistory(store, 'title', page),
  lyrics: startFieldHistory(store, 'lyrics', page),
});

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
    histories: { create: startHistories(store, 'create'), remix: startHistories(store, 'remix') },
  };
  return opened;
}
