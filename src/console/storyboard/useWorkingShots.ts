import { useEffect, useState } from 'react';
import { createStore, useStore } from 'zustand';
import { startBurstHistory } from '@/canvas/model/history/burstHistory';
import { listenToUndoKeys } from '@/canvas/model/history/undoKeys';
import type { StoryboardShot } from '@/generation/shots/records';

/**
 * The editor's copy of the shots. It outlives the dialog, so that a stray Escape loses no writing, and follows the
 * given shots when they change. While the dialog is open it has an undo of its own in elements that match `root`.
 */
export function useWorkingShots(given: readonly StoryboardShot[], isOpen: boolean, root: string) {
  const [store] = useState(() => createStore(() => given));
  useEffect(() => store.setState(given, true), [store, given]);
  useEffect(() => {
    if (!isOpen) return;
    const history = startBurstHistory({
      read: store.getState,
      apply: shots => store.setState(shots, true),
      armMs: 0,
    });
    const stops = [store.subscribe(history.notice), listenToUndoKeys(root, history), history.stop];
    return () => {
      for (const stop of stops) stop();
    };
  }, [store, isOpen, root]);
  const change = (next: (shots: readonly StoryboardShot[]) => readonly StoryboardShot[]) =>
    store.setState(next, true);
  return [useStore(store), change] as const;
}
