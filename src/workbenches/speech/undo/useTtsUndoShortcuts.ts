import { type RefObject, useEffect } from 'react';
import { historyCommandOf } from '@/kit/keys';
import type { TtsUndoHistory } from '../stores/speechDocument';

/** The fields of a time span have an undo of their own, and so has whatever else the user may open over the editor. */
function isForPage(target: EventTarget | null, scope: Element): boolean {
  if (!(target instanceof Element)) return true;
  if (target.closest('.ts-input')) return false;
  return scope.contains(target) || !target.closest('[aria-modal=true]');
}

/** The elements of pages on screen, and of their parts that have a history of their own. */
const roots = new Set<HTMLElement>();

/** The innermost root around the target. A key that is pressed beside all of them is the page's. */
function rootFor(target: EventTarget | null): HTMLElement | undefined {
  const holds = (outer: HTMLElement, inner: HTMLElement) => outer !== inner && outer.contains(inner);
  const around = [...roots].filter(root => target instanceof Node && root.contains(target));
  return (
    around.find(root => !around.some(inner => holds(root, inner))) ??
    [...roots].find(root => ![...roots].some(outer => holds(outer, root)))
  );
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
    const root = rootRef.current;
    if (!active || !root) return;
    const take = (event: KeyboardEvent) => {
      const command = historyCommandOf(event);
      if (!command || !isForPage(event.target, root.closest('[role=dialog]') ?? root)) return;
      if (rootFor(event.target) !== root) return;
      event.preventDefault();
      event.stopPropagation();
      history[command]();
    };
    roots.add(root);
    window.addEventListener('keydown', take, true);
    return () => {
      roots.delete(root);
      window.removeEventListener('keydown', take, true);
    };
  }, [active, rootRef, history]);
}
