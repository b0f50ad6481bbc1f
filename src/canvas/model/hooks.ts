import { useCallback, useSyncExternalStore } from 'react';
import { together } from '@/common/together';
import type { DocumentPart, DocumentStore } from './documentStore';
import { openDocument } from './openDocument';
import { renderQualityStore } from './quality/renderQuality';
import { peekCanvasReadonly, subscribeToReadonly } from './readonlyState';
import type { CanvasNode } from './records';

export const subscribeToNodes = (listener: () => void) => openDocument.subscribe('nodes', listener);

export const useIsReadonly = () => useSyncExternalStore(subscribeToReadonly, peekCanvasReadonly);

/** Reads one part of the open document, and draws the component again when that part changes. */
export function useOpenDocument<Part extends DocumentPart>(part: Part): DocumentStore[Part] {
  const subscribe = useCallback((listener: () => void) => openDocument.subscribe(part, listener), [part]);
  return useSyncExternalStore(subscribe, () => openDocument[part]);
}

/** Reads one node of the open document. Changes of other nodes don't draw the component again. */
export function useOpenNode(id: string): CanvasNode | undefined {
  const subscribe = useCallback((listener: () => void) => openDocument.subscribeNode(id, listener), [id]);
  return useSyncExternalStore(subscribe, () => openDocument.node(id));
}

/** A number, text or truth about the open document's nodes; draws the component again only when that changes. */
export function useOpenNodesValue<Value extends string | number | boolean>(
  read: (nodes: CanvasNode[]) => Value,
): Value {
  return useSyncExternalStore(subscribeToNodes, () => read(openDocument.nodes));
}

const subscribeToGraph = (listener: () => void) =>
  together(openDocument.subscribe('nodes', listener), openDocument.subscribe('connections', listener));

/** A number, text or truth that nodes and connections tell together. */
export function useOpenGraphValue<Value extends string | number | boolean | undefined>(
  read: () => Value,
): Value {
  return useSyncExternalStore(subscribeToGraph, read);
}

/** The canvas gives up effects for its frame rate: decorations stand still. */
export function usePerfLite(): boolean {
  return useSyncExternalStore(
    renderQualityStore.subscribe,
    () => renderQualityStore.getSnapshot() !== 'none',
  );
}
