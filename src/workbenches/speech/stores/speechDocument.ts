import { createStore, type StoreApi, useStore } from 'zustand';
import { useShallow } from 'zustand/shallow';
import { resetWithAccount } from '@/account/accountChange';
import { type BurstHistory, type EditKind, startBurstHistory } from '@/canvas/model/history/burstHistory';
import { isEqual } from '@/canvas/model/plainValues';
import { onWindowEvent } from '@/common/windowEvents';
import { drafts } from '@/kit/drafts';
import { joinMediaReferences } from '@/projects/collection/mediaReferences';
import type { TtsPageId } from '../records';
import '../events';

/** How the changes of a field show in the undo history. */
export interface UndoFieldSpec<Value> {
  group: string;
  label: string;
  labelOf?(before: Value, after: Value): string;
  /** The step takes in all that follows until the user pauses. */
  lock?: boolean;
}

/** The fields in the order in which they name a step that changed several. */
export type UndoFields<Doc> = { readonly [Key in keyof Doc]?: UndoFieldSpec<Doc[Key]> };

export type UndoSummary = Pick<BurstHistory, 'canUndo' | 'canRedo' | 'undoLabel' | 'redoLabel'>;

export interface TtsUndoHistory {
  summary: StoreApi<UndoSummary>;
  undo(): void;
  redo(): void;
}

/**
 * The user's settings on a page. They live as long as the studio's page, so closing the editor loses none. Those of a
 * document with a name outlive that too. Values are never changed in place.
 */
export interface SpeechDocument<Doc extends object> {
  store: StoreApi<Doc>;
  read(): Doc;
  change(patch: Partial<Doc> | ((doc: Doc) => Partial<Doc>)): void;
  /** All that `change` does at once becomes one step of this name. */
  step(label: string, change: () => void): void;
  history: TtsUndoHistory;
}

/** Tells what a change was about, by the fields that differ. */
export function classifySnapshotChange<Doc extends object>(
  before: Partial<Doc>,
  after: Partial<Doc>,
  fields: UndoFields<Doc>,
): EditKind {
  const changed = (Object.keys(fields) as (keyof Doc)[]).filter(key => !isEqual(before[key], after[key]));
  const labelled = (key: keyof Doc) => {
    const { group = '', label = '', labelOf } = fields[key] ?? {};
    return { group, label: labelOf?.(before[key] as Doc[keyof Doc], after[key] as Doc[keyof Doc]) ?? label };
  };
  const locked = changed.find(key => fields[key]?.lock);
  if (locked !== undefined) return { ...labelled(locked), lock: true };
  const kinds = changed.map(labelled);
  const [first = { group: '', label: '' }] = kinds;
  return kinds.every(({ group }) => group === first.group) ? first : { ...first, group: '__composite__' };
}

/** The fields of a document that a stored record has, as far as they are of the right kind. */
export function storedFields<Doc extends object>(
  usual: Doc,
  stored: Readonly<Record<string, unknown>>,
): Partial<Doc> {
  const isLike = (a: unknown, b: unknown) => typeof a === typeof b && Array.isArray(a) === Array.isArray(b);
  const kept = Object.entries(usual).filter(
    ([key, value]) => stored[key] !== null && isLike(stored[key], value),
  );
  return Object.fromEntries(kept.map(([key]) => [key, stored[key]])) as Partial<Doc>;
}

/** A change that other components make may take a moment to arrive. */
const namedWithinMs = 500;

export function createSpeechDocument<Doc extends object>({
  page,
  name,
  initial,
  fields,
  alsoKept = [],
}: {
  page: TtsPageId;
  /** With a name, the fields that undo brings back, and `alsoKept`, are kept on this device. */
  name?: string;
  initial(): Doc;
  /** The fields that undo brings back. */
  fields: UndoFields<Doc>;
  alsoKept?: readonly (keyof Doc)[];
}): SpeechDocument<Doc> {
  const place = `speech/${name}`;
  const kept = (): Doc => ({ ...initial(), ...(name && drafts.read(place, {})) });
  const store = createStore<Doc>(kept);
  const keys = Object.keys(fields) as (keyof Doc)[];
  const pick = (names: readonly (keyof Doc)[]): Partial<Doc> => {
    const doc = store.getState();
    return Object.fromEntries(names.map(key => [key, doc[key]])) as Partial<Doc>;
  };
  const steps = startBurstHistory<Partial<Doc>>({
    read: () => pick(keys),
    apply: snapshot => store.setState(snapshot),
    describe: (before, after) => classifySnapshotChange(before, after, fields),
    mostSteps: 100,
    armMs: 0,
    onAvailability: () => summary.setState(summarize()),
  });
  const summarize = (): UndoSummary => {
    const { canUndo, canRedo, undoLabel, redoLabel } = steps;
    return { canUndo, canRedo, undoLabel, redoLabel };
  };
  const summary = createStore<UndoSummary>(summarize);

  joinMediaReferences(store.getState);
  store.subscribe(steps.notice);
  if (name) store.subscribe(() => drafts.write(place, pick([...keys, ...alsoKept])));
  onWindowEvent('tts-undo-step', detail => {
    if (detail.page === page) setTimeout(steps.nameNext(detail.label), namedWithinMs);
  });
  resetWithAccount(() => {
    store.setState(kept(), true);
    steps.clear();
  });

  return {
    store,
    read: store.getState,
    change: patch => store.setState(patch),
    step(label, change) {
      const withdraw = steps.nameNext(label);
      change();
      withdraw();
    },
    history: { summary, undo: steps.undo, redo: steps.redo },
  };
}

/** The document, or a part of it that keeps its identity. */
export function useSpeechDocument<Doc extends object>(document: SpeechDocument<Doc>): Doc;
export function useSpeechDocument<Doc extends object, Part>(
  document: SpeechDocument<Doc>,
  select: (doc: Doc) => Part,
): Part;
export function useSpeechDocument<Doc extends object, Part>(
  { store }: SpeechDocument<Doc>,
  select?: (doc: Doc) => Part,
): Doc | Part {
  return useStore(store, select ?? ((doc: Doc): Doc | Part => doc));
}

/** All but the script: a page that doesn't ask for that isn't drawn anew with every key. */
export const useSpeechSettings = <Doc extends { text: string }>({
  store,
}: SpeechDocument<Doc>): Omit<Doc, 'text'> =>
  useStore(
    store,
    useShallow(({ text: _, ...settings }: Doc) => settings),
  );
