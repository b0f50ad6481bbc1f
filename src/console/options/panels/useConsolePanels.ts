import { type RefObject, useCallback, useEffect, useState } from 'react';
import { isTypingTarget } from '@/kit/keys';
import { focusUnseenPrompt } from '../../prompt/editor/mirror';
import type { DockModule } from '../dock/modules';

export type PanelId = 'prefixSuffix' | 'cameraSettings' | DockModule;

/** How one panel is opened and closed. */
export interface PanelControl {
  show: boolean;
  /** Closes the others. */
  onOpen(): void;
  onClose(): void;
  /** Undo keys pressed in the panel are the console's. */
  controlHistoryRoot: boolean;
}

export interface ConsolePanels {
  controlOf(id: PanelId): PanelControl;
  /** Closes all panels when another part of the page comes forward, and leaves the focus there. */
  closeAllPanels(): void;
}

interface PanelsOptions {
  promptInputRef: RefObject<HTMLElement | null>;
  autoFocusOnMount?: boolean;
  controlHistoryRoot?: boolean;
}

/** Gives the focus to a prompt, unless a menu or another field has it. */
export function offerFocus(input: HTMLElement | null, isNew: boolean): void {
  const focused = document.activeElement;
  if (isTypingTarget(focused) || focused?.closest('[role=menu]')) return;
  if (isNew) focusUnseenPrompt(input);
  else input?.focus({ preventScroll: true });
}

/** Opens one option panel at a time. When it closes, the focus returns to the prompt. */
export function useConsolePanels({
  promptInputRef,
  autoFocusOnMount = true,
  controlHistoryRoot = false,
}: PanelsOptions): ConsolePanels {
  const [{ openId, wantsFocus }, setState] = useState<{ openId?: PanelId; wantsFocus?: 'new' | 'again' }>({
    wantsFocus: autoFocusOnMount ? 'new' : undefined,
  });
  useEffect(() => {
    if (!wantsFocus) return;
    // The press that closed a panel has to land first: it may open a menu, or go to another field.
    const timer = setTimeout(() => offerFocus(promptInputRef.current, wantsFocus === 'new'));
    return () => clearTimeout(timer);
  }, [wantsFocus, promptInputRef]);

  return {
    controlOf: id => ({
      show: openId === id,
      onOpen: () => setState({ openId: id }),
      onClose: () => setState(state => (state.openId === id ? { wantsFocus: 'again' } : state)),
      controlHistoryRoot,
    }),
    closeAllPanels: useCallback(() => setState(state => (state.openId ? {} : state)), []),
  };
}
