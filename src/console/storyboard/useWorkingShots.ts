import { useEffect, useState } from 'react';
import { createStore, useStore } from 'zustand';
import { startBurstHistory } from '@/canvas/model/history/burstHistory';
import { listenToUndoKeys } from '@/canvas/model/history/undoKeys';
import { isEqual } from '@/canvas/model/plainValues';
import { together } from '@/common/together';
import type { StoryboardShot } from '@/generation/shots/records';
import { drafts } from '@/kit/drafts';
import { currentProject } from '@/projects/open/openProject';

type Shots = readonly StoryboardShot[];

/** A storyboard that isn't applied yet, and what it was begun with: another one replaces it. */
function storeWorkingShots(given: Shots) {
  const place = `storyboard/${currentProject()?.id}`;
  function begunWith(shots: Shots) {
    const draft = drafts.read(place, { given: shots, shots });
    return isEqual(draft.given, shots) ? draft.shots : shots;
  }
  let base = given;
  const store = createStore(() => begunWith(given));
  store.subscribe(shots => {
    if (isEqual(shots, base)) drafts.remove(place);
    else drafts.write(place, { given: base, shots });
  });
  return {
    ...store,
    follow(next: Shots) {
      if (isEqual(next, base)) return;
      base = next;
      // The console still shows the last project's shots when the editor of the next one is drawn first.
      store.setState(begunWith(next), true);
    },
  };
}

/**
 * The editor's copy of the shots. It outlives the dialog, a look at another model and a restart, and follows the given
 * shots when they change. While the dialog is open it has an undo of its own in elements that match `root`.
 */
export function useWorkingShots(given: Shots, isOpen: boolean, root: string) {
  const [store] = useState(() => storeWorkingShots(given));
  useEffect(() => store.follow(given), [store, given]);
  useEffect(() => {
    if (!isOpen) return;
    const history = startBurstHistory({
      read: store.getState,
      apply: shots => store.setState(shots, true),
      armMs: 0,
    });
    return together(store.subscribe(history.notice), listenToUndoKeys(root, history), history.stop);
  }, [store, isOpen, root]);
  const change = (next: (shots: Shots) => Shots) => store.setState(next, true);
  return [useStore(store), change] as const;
}
