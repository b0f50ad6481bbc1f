import { type RefObject, useEffect } from 'react';
import { isComposingKey } from '@/kit/keys';
import type { TtsUndoHistory } from '../stores/speechDocument';

function commandOf(event: KeyboardEvent): 'undo' | 'redo' | undefined {
  if (isComposingKey(event) || event.altKey || !(event.ctrlKey || event.metaKey)) return undefined;
  const key = event.key.toLowerCase();
  if (key === 'z') return event.shiftKey ? 'redo' : 'undo';
  return key === 'y' && !event.shiftKey ? 'redo' : undefined;
}

/** The fields of a time span have an undo of their own, and so has whatever else the user may open over the editor. */
function isForPage(target: EventTarget | null, scope: Element): boolean {
  if (!(target instanceof Element)) return true;
  if (target.closest('.ts-input')) return false;
  return scope.contains(target) || !target.closest('[aria-modal=true]');
}

/** Ctrl+Z and its like take back steps of the page while it is on screen. */
export function useTtsUndoShortcuts({
  active,
  rootRef,
  history,
}: {
  active: boolean;
  rootRef: RefObject<HTMLElement | null>;
  history: TtsUndoHistory;
}): void {
  useEffect(() => {
    if (!active) return;
    const take = (event: KeyboardEvent) => {
      const root = rootRef.current;
      const command = commandOf(event);
      if (!root || !command || !isForPage(event.target, root.closest('[role=dialog]') ?? root)) return;
      event.preventDefault();
      event.stopPropagation();
      history[command]();
    };
    window.addEventListener('keydown', take, true);
    return () => window.removeEventListener('keydown', take, true);
  }, [active, rootRef, history]);
}
