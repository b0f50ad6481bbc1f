import { useCallback, useEffect, useEffectEvent, useId } from 'react';
import { isComposingKey } from '../keys';

/** A `dialog` is shown above the `cover` of a loading window, and any other modal below it. */
export type ModalKind = 'dialog' | 'cover' | 'modal';

interface OpenOverlay {
  id: string;
  kind: ModalKind | 'popover';
  close: () => void;
}

/** Everything that Escape can close, in the order in which it opened. */
let openOverlays: readonly OpenOverlay[] = [];

const topModal = () => openOverlays.findLast(overlay => overlay.kind !== 'popover');

function isEscape(event: KeyboardEvent): boolean {
  // While text is being composed, Escape belongs to the input method.
  return event.key === 'Escape' && !isComposingKey(event);
}

/** A field with this mark is being edited: the first Escape takes that back, and closes nothing. */
export const ownEscape = { 'data-own-escape': true };

const isEdited = (target: EventTarget | null) =>
  target instanceof Element && target.matches('[data-own-escape]');

/** A popover on top takes Escape before the focused element sees it. */
function closePopover(event: KeyboardEvent) {
  const top = openOverlays.at(-1);
  if (!isEscape(event) || top?.kind !== 'popover' || isEdited(event.target)) return;
  event.preventDefault();
  event.stopImmediatePropagation();
  top.close();
}

/** A dialog takes what its own fields leave over. */
function closeModal(event: KeyboardEvent) {
  const top = topModal();
  if (!isEscape(event) || !top) return;
  event.stopImmediatePropagation();
  top.close();
}

/**
 * The controls of a film keep every key to themselves: after a click on its seek bar Escape would be heard by nobody. The
 * film as a whole lets it through, and still plays and pauses by the space bar.
 */
function takeBackKeys({ target }: FocusEvent) {
  if (target instanceof HTMLMediaElement && !target.matches(':focus-visible'))
    target.focus({ preventScroll: true });
}

function enter(overlay: OpenOverlay): () => void {
  if (openOverlays.length === 0) {
    document.addEventListener('keydown', closePopover, true);
    document.addEventListener('keydown', closeModal);
    document.addEventListener('focusin', takeBackKeys);
  }
  // A dialog that opens together with a cover stays above it.
  const isBelow = ({ kind }: OpenOverlay) => overlay.kind !== 'cover' || kind !== 'dialog';
  openOverlays = openOverlays.toSpliced(openOverlays.findLastIndex(isBelow) + 1, 0, overlay);
  return () => {
    openOverlays = openOverlays.filter(other => other !== overlay);
    if (openOverlays.length > 0) return;
    document.removeEventListener('keydown', closePopover, true);
    document.removeEventListener('keydown', closeModal);
    document.removeEventListener('focusin', takeBackKeys);
  };
}

function useOverlayStack(kind: OpenOverlay['kind'], active: boolean, close: () => void): string {
  const id = useId();
  const closeNow = useEffectEvent(close);
  useEffect(() => {
    if (active) return enter({ id, kind, close: () => closeNow() });
  }, [active, id, kind]);
  return id;
}

/** While active, Escape closes this popover once nothing lies above it. */
export function usePopoverStack(active: boolean, close: () => void): void {
  useOverlayStack('popover', active, close);
}

/**
 * While active, the dialog is on the page's one stack of dialogs, and Escape closes it when it is the topmost. Answers
 * a function that tells whether it is.
 */
export function useModalStack(active: boolean, close: () => void, kind: ModalKind = 'modal'): () => boolean {
  const id = useOverlayStack(kind, active, close);
  return useCallback(() => topModal()?.id === id, [id]);
}

let presenceCount = 0;

/** While active, the caller counts as an open dialog. It takes no Escape: that is for the caller to handle. */
export function useModalPresence(active: boolean): void {
  useEffect(() => {
    if (!active) return;
    presenceCount += 1;
    return () => {
      presenceCount -= 1;
    };
  }, [active]);
}

export function isAnyModalOpen(): boolean {
  return presenceCount > 0 || topModal() !== undefined;
}

export const isDialogShown = (): boolean => document.querySelector('.cx-modal.show') !== null;

/** For the keys of a workbench: a question, another dialog or the cover of a loading window lies over it. */
export const isUnderDialog = (): boolean =>
  isDialogShown() || document.querySelector('.cx-loading-overlay') !== null;

/** A dialog, menu, select or popover is open: the keys are its own. */
export function isAnyOverlayOpen(): boolean {
  return presenceCount > 0 || openOverlays.length > 0;
}
