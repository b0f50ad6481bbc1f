import { createContext, useCallback, useContext, useSyncExternalStore } from 'react';
import { openDocument } from '@/canvas/model/openDocument';
import { activeScope, type ComicScope, scopeComic } from '../project/chapters';
import { currentComic } from '../project/patch';
import type { ComicProject } from '../records';

export type ComicStep = 'setup' | 'pages' | 'output';

/** Which comic is open. Nothing in it changes while a step is on screen: what changes is read with `useComic`. */
export interface ComicWorkbenchState {
  nodeId: string;
  step: ComicStep;
  goTo(step: ComicStep): void;
}

export const ComicWorkbenchContext = createContext<ComicWorkbenchState>({
  nodeId: '',
  step: 'setup',
  goTo: () => {},
});

export const useComicWorkbench = (): ComicWorkbenchState => useContext(ComicWorkbenchContext);

/**
 * A part of the open comic. It draws the component again only when that part is another one, so select what stays the
 * same: a field, one page, a number or a text, never a list that is made anew.
 */
export function useComic<Part>(select: (comic: ComicProject) => Part): Part {
  const { nodeId } = useComicWorkbench();
  const subscribe = useCallback(
    (listener: () => void) => openDocument.subscribeNode(nodeId, listener),
    [nodeId],
  );
  return useSyncExternalStore(subscribe, () => select(currentComic(nodeId)));
}

/** The chapter that is edited, or the short story. */
export const useComicScope = (): ComicScope => useComic(activeScope);

/** As `useComic`, of the comic as the chapter that is edited sees it. */
export const useScopedComic = <Part>(select: (comic: ComicProject) => Part): Part =>
  useComic(comic => select(scopeComic(comic, activeScope(comic))));
