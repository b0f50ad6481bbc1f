import { useEffect, useLayoutEffect, useRef } from 'react';
import { takesText } from '../keys';
import { type ModalKind, useModalStack } from './overlayStack';
import { useOverlayPhase } from './useOverlayPhase';

interface DialogOptions {
  kind?: ModalKind;
  open: boolean;
  onClose: () => void;
  exitMs: number;
  /** Selects the elements inside the panel of which the first one that shows gets the focus. */
  initialFocus?: string;
}

const focusable = [
  'a[href]',
  'button:not(:disabled)',
  'input:not(:disabled, [type=hidden])',
  'select:not(:disabled)',
  'textarea:not(:disabled)',
  '[contenteditable=true]',
  '[tabindex]',
]
  .map(selector => `${selector}:not([tabindex="-1"])`)
  .join(',');

function focusableIn(panel: HTMLElement): HTMLElement[] {
  return [...panel.querySelectorAll<HTMLElement>(focusable)].filter(element => element.checkVisibility());
}

/** Where the focus goes instead when Tab would leave the panel; nothing while it stays inside. */
function wrapFocus(panel: HTMLElement, backwards: boolean): HTMLElement | undefined {
  const elements = focusableIn(panel);
  const focused = document.activeElement;
  const edge = backwards ? elements[0] : elements.at(-1);
  if (focused !== edge && focused !== panel && panel.contains(focused)) return undefined;
  return (backwards ? elements.at(-1) : elements[0]) ?? panel;
}

/** The button that has opened a dialog may be disabled by now: then its surroundings get the focus. */
function handFocusTo(opener: HTMLElement) {
  opener.focus({ preventScroll: true });
  if (document.activeElement === opener) return;
  opener.parentElement?.closest<HTMLElement>('[tabindex]')?.focus({ preventScroll: true });
}

/** What every dialog does: it enters and leaves, keeps the focus while it is the topmost, and hands it back. */
export function useDialog({ kind, open, onClose, exitMs, initialFocus }: DialogOptions) {
  const phase = useOverlayPhase(open, exitMs);
  const panelRef = useRef<HTMLDivElement>(null);
  const openerRef = useRef<Element>(null);
  const isTopmost = useModalStack(phase === 'entering' || phase === 'open', onClose, kind);

  useLayoutEffect(() => {
    const focused = document.activeElement;
    if (open && !panelRef.current?.contains(focused)) openerRef.current = focused;
  }, [open]);

  const isShown = phase !== 'closed';
  useLayoutEffect(() => {
    const panel = panelRef.current;
    if (!isShown) return;
    return () => {
      // Another dialog may have opened meanwhile, or the user went elsewhere.
      const focused = document.activeElement;
      const isFree = !focused || focused === document.body || panel?.contains(focused);
      if (isFree && openerRef.current instanceof HTMLElement) handFocusTo(openerRef.current);
    };
  }, [isShown]);

  useEffect(() => {
    const panel = panelRef.current;
    if (phase !== 'open' || !panel) return;
    // Another dialog may have opened with it, and has the focus.
    if (isTopmost() && !panel.contains(document.activeElement)) {
      const wanted = initialFocus ? [...panel.querySelectorAll<HTMLElement>(initialFocus)] : [];
      const first = wanted.find(element => element.checkVisibility()) ?? focusableIn(panel)[0] ?? panel;
      // Who is writing, maybe in a frame, hasn't asked for a dialog, and his next blank or Enter would press its button.
      const focused = document.activeElement;
      const isSafe = !(takesText(focused) || focused?.matches('iframe')) || takesText(first);
      (isSafe ? first : panel).focus({ preventScroll: true });
    }
    const keepFocus = (event: KeyboardEvent) => {
      if (event.key !== 'Tab' || !isTopmost()) return;
      const next = wrapFocus(panel, event.shiftKey);
      if (!next) return;
      event.preventDefault();
      next.focus();
    };
    document.addEventListener('keydown', keepFocus);
    return () => document.removeEventListener('keydown', keepFocus);
  }, [phase, initialFocus, isTopmost]);

  return { phase, panelRef, isTopmost };
}
