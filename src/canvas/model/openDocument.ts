import { useCallback, useSyncExternalStore } from 'react';
import { createDocumentStore, type DocumentPart, type DocumentStore } from './documentStore';
import type { CanvasNode } from './records';

/** The document of the open project. It lives as long as the page, also while the canvas is not on screen. */
export const openDocument: DocumentStore = createDocumentStore();

/** One part of the open document; draws the component again when that part changes. */
export function useOpenDocument<Part extends DocumentPart>(part: Part): DocumentStore[Part] {
  const subscribe = useCallback((listener: () => void) => openDocument.subscribe(part, listener), [part]);
  return useSyncExternalStore(subscribe, () => openDocument[part]);
}

/** One node of the open document; changes of other nodes don't draw the component again. */
export function useOpenNode(id: string): CanvasNode | undefined {
  const subscribe = useCallback((listener: () => void) => openDocument.subscribeNode(id, listener), [id]);
  return useSyncExternalStore(subscribe, () => openDocument.node(id));
}
