import { useEffect, useEffectEvent } from 'react';
import { createStore, useStore } from 'zustand';
import type { AudioReference, TtsPageId } from '../records';
import type { SpeechPanel } from './pages';

/** The voice, the sound or the script that a page is opened for. */
export interface PageOptions {
  voiceId?: string;
  reference?: AudioReference;
  /** Takes the place of the page's own script, as one step. */
  script?: string;
}

interface Navigation {
  /** Undefined until the user has chosen one: then the first. */
  page: TtsPageId | undefined;
  panel: 'settings' | SpeechPanel['id'] | undefined;
  /** The request that no page has taken yet. */
  waiting: { page: TtsPageId; options: PageOptions } | undefined;
}

/** Where the user is in the editor, also while it is closed. */
export const speechNavigation = createStore<Navigation>(() => ({
  page: undefined,
  // In a small window the panel would lie over the page.
  panel: globalThis.innerWidth < 1200 ? undefined : 'settings',
  waiting: undefined,
}));

/** Switches the editor to that page, which gets the options. */
export function showSpeechPage(page: TtsPageId, options?: PageOptions): void {
  speechNavigation.setState({ page, waiting: options && { page, options } });
}

/** Hands the page what it was opened for, once; also when it had to load first. */
export function usePageOptions(page: TtsPageId, take: (options: PageOptions) => void): void {
  const waiting = useStore(speechNavigation, state => state.waiting);
  const takeNow = useEffectEvent(take);
  useEffect(() => {
    // The request is another page's, or was taken meanwhile.
    if (waiting?.page !== page || speechNavigation.getState().waiting !== waiting) return;
    speechNavigation.setState({ waiting: undefined });
    takeNow(waiting.options);
  }, [waiting, page]);
}
