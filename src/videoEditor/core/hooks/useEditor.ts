import { useRef, useSyncExternalStore } from 'react';
import { shallow } from 'zustand/shallow';
import { together } from '@/common/together';
import { EditorCore } from '../EditorCore';
import type { Notifier } from '../notifier';

function observedManagers(): Notifier[] {
  const { command, playback, timeline, scenes, project, media, renderer, selection, clipboard, diagnostics } =
    EditorCore.getInstance();
  return [command, playback, timeline, scenes, project, media, renderer, selection, clipboard, diagnostics];
}

function subscribeToEditor(listener: () => void): () => void {
  return together(...observedManagers().map(manager => manager.subscribe(listener)));
}

const subscribeToNothing = () => () => {};

/** Dates, files and other instances have no fields to compare. */
function isListOrRecord(value: unknown): boolean {
  return Array.isArray(value) || (value instanceof Object && value.constructor === Object);
}

/** The core itself; the component never renders again for it. */
export function useEditor(): EditorCore;
/** A slice of the core. The selector may build a new list or record: one with the same items counts as unchanged. */
export function useEditor<Slice>(selector: (editor: EditorCore) => Slice): Slice;
export function useEditor(selector?: (editor: EditorCore) => unknown): unknown {
  const last = useRef<{ selector: unknown; revision: number; slice: unknown }>(undefined);

  function getSlice() {
    const editor = EditorCore.getInstance();
    if (!selector) return editor;
    const revision = observedManagers().reduce((sum, manager) => sum + manager.getRevision(), 0);
    const known = last.current;
    // React reads several times per render and wants the same answer, also of a selector that builds nested records.
    if (known?.selector === selector && known.revision === revision) return known.slice;
    const next = selector(editor);
    const slice = known && isListOrRecord(next) && shallow(known.slice, next) ? known.slice : next;
    last.current = { selector, revision, slice };
    return slice;
  }

  return useSyncExternalStore(selector ? subscribeToEditor : subscribeToNothing, getSlice);
}
