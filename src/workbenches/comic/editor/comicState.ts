import { createContext, useCallback, useContext, useSyncExternalStore } from 'react';
import { openDocument } from '@/canvas/model/openDocument';
import { activeScope, type ComicScope, scopeComic } from '../project/chapters';
import { currentComic } from '../project/patch';
import type { ComicProject } from '../records';

export type ComicStep = 'setup' | 'pages' | 'output';

/** Names the open comic. These fields don't change while a step is on screen; read the comic itself with `useComic`. */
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
 * A part of the open comic. The component is drawn again only when the selected part differs, so select something that
 * keeps its identity: a field, one page, a number or a text, never a list that is made anew.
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

/** As `useComic`, but the comic holds only the edited chapter's pages and characters. */
export const useScopedComic = <Part>(select: (comic: ComicProject) => Part): Part =>
  useComic(comic => select(scopeComic(comic, activeScope(comic))));
