/*
 * Gives a component its own workbench and redraws it when the state changes.
 */
import { useState } from 'react';
import { useStore } from 'zustand';
import { createMusicWorkbench, type MusicWorkbenchStore } from './musicWorkbench';
import type { MusicPage, MusicWorkbenchState } from './records';

interface OpenWorkbench extends Pick<MusicWorkbenchStore, 'actions' | 'trackSession'> {
  state: MusicWorkbenchState;
}

export function useMusicWorkbenchState(page: MusicPage = 'create'): OpenWorkbench {
  // The initialiser keeps one store for the component's lifetime; a later `page` is ignored.
  const [{ store, actions, trackSession }] = useState(() => createMusicWorkbench(page));
  return { state: useStore(store), actions, trackSession };
}
