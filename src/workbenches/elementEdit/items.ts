import { withoutUndefined } from '@/canvas/model/nodeData';
import type { CanvasNodeData, Point } from '@/canvas/model/records';
import { canonicalJson } from '@/common/canonicalJson';
import { fnv1a } from '@/common/fnv1a';
import { isRecord } from '@/common/isRecord';
import type { FractionRect } from '@/storage/media/pixels/geometry';
import { liesOnShown, shownPicture } from '../pictureRuns/onPicture';

/** How a thing was selected. `candidate` tells which reading of a point or box the user has chosen. */
export type ElementEditInput =
  | { tool: 'point'; point: Point; candidate?: number }
  | { tool: 'rect'; rect: FractionRect; candidate?: number }
  | { tool: 'brush'; stroke: Point[] };

/** One thing in a picture and what becomes of it. All places are fractions of the picture. */
export interface ElementEditItem {
  id: string;
  name: string;
  action: 'modify' | 'move';
  input: ElementEditInput;
  bbox: FractionRect;
  prompt?: string;
  /** Where a moved thing goes. */
  target?: FractionRect;
  /** What a modified thing should look like. */
  referenceImage?: string;
  /** On which of the node's pictures it lies. An older item doesn't say. */
  picture?: string;
}

/** Kept in the picture's node. */
export interface ElementEditState {
  /** Grows with each change. */
  rev: number;
  items: ElementEditItem[];
  modelId?: string;
}

export const maxItems = 5;

const isItem = (item: unknown): item is ElementEditItem =>
  isRecord(item) &&
  typeof item.id === 'string' &&
  item.id !== '' &&
  typeof item.name === 'string' &&
  (item.action === 'modify' || item.action === 'move') &&
  isRecord(item.input) &&
  isRecord(item.bbox);

const storedItems = ({ elementEdit }: CanvasNodeData): ElementEditItem[] =>
  isRecord(elementEdit) && Array.isArray(elementEdit.items) ? elementEdit.items.filter(isItem) : [];

/** What is prepared on the picture that the node shows. */
export function readElementEditState(data: CanvasNodeData): ElementEditState {
  const { rev, modelId } = isRecord(data.elementEdit) ? data.elementEdit : {};
  return {
    rev: typeof rev === 'number' && Number.isFinite(rev) ? rev : 0,
    items: storedItems(data).filter(liesOnShown(data)),
    ...(typeof modelId === 'string' && { modelId }),
  };
}

/** The node's fields after a change to that; nothing when it changes nothing. */
export function changeElementEdit(
  data: CanvasNodeData,
  change: (state: ElementEditState) => ElementEditState,
): CanvasNodeData | undefined {
  const state = readElementEditState(data);
  const next = change(state);
  if (next === state) return undefined;
  const others = storedItems(data).filter(item => !state.items.includes(item));
  const here = next.items.map(item => ({ ...item, picture: shownPicture(data) }));
  return { elementEdit: { ...next, items: [...others, ...here] } };
}

const changed = (state: ElementEditState, change: Partial<ElementEditState>): ElementEditState => ({
  ...state,
  ...change,
  rev: state.rev + 1,
});

export const canAddItem = ({ items }: ElementEditState) => items.length < maxItems;

export const addItem = (state: ElementEditState, item: ElementEditItem): ElementEditState =>
  canAddItem(state) ? changed(state, { items: [...state.items, item] }) : state;

/** What the one action needs means nothing to the other. */
function patched(item: ElementEditItem, patch: Partial<ElementEditItem>): ElementEditItem {
  // As it is stored, and read again after a restart.
  const next = withoutUndefined({ ...item, ...patch });
  if (patch.action === 'move') delete next.prompt;
  if (patch.action === 'modify') delete next.target;
  return next;
}

export const updateItem = (
  state: ElementEditState,
  id: string,
  patch: Partial<ElementEditItem>,
): ElementEditState =>
  state.items.some(item => item.id === id)
    ? changed(state, { items: state.items.map(item => (item.id === id ? patched(item, patch) : item)) })
    : state;

export function removeItems(state: ElementEditState, ids: readonly string[]): ElementEditState {
  const items = state.items.filter(({ id }) => !ids.includes(id));
  return items.length === state.items.length ? state : changed(state, { items });
}

/** An item as a run carries it out. One that the user changes meanwhile is another wish. */
export const stampOf = ({ picture, ...wish }: ElementEditItem): string =>
  `${wish.id} ${(fnv1a(canonicalJson(wish)) >>> 0).toString(36)}`;

/** Of the items that a run was drawn from, those that still say the same. */
export function unchangedIds(sent: readonly ElementEditItem[], { items }: ElementEditState): string[] {
  const now = items.map(stampOf);
  return sent.filter(item => now.includes(stampOf(item))).map(({ id }) => id);
}

/** What a result in the canvas has carried out would be paid for again if it stayed. */
export function withoutCarriedOut(
  state: ElementEditState,
  results: readonly CanvasNodeData[],
): ElementEditState {
  const done = results.flatMap(({ status, imageToolRun: run }) =>
    status === 'success' && isRecord(run) && Array.isArray(run.carriesOut) ? run.carriesOut : [],
  );
  const ids = state.items.filter(item => done.includes(stampOf(item))).map(({ id }) => id);
  return removeItems(state, ids);
}

export const clearItems = (state: ElementEditState) => changed(state, { items: [] });

export const setModel = (state: ElementEditState, modelId: string) => changed(state, { modelId });
