import { create } from 'zustand';
import type { NodeKind } from '@/canvas/model/nodeKinds';
import type {
  NewNode,
  NodeBar,
  NodeBodyKind,
  NodeEditor,
  NodeLayer,
  NodePanel,
  NodePanelKind,
  NodePart,
  SpecialRetry,
  ToolbarActionHandler,
  WaveformTool,
} from './records';

type Entries<Key extends string, Entry> = Partial<Record<Key, Entry>>;

/** Everything that plugs into content nodes, so that the canvas never imports a workbench. */
export interface NodeRegistry {
  bodies: Entries<NodeBodyKind, NodePart>;
  newNodes: Entries<NodeKind, NewNode>;
  panels: Entries<NodePanelKind, NodePanel>;
  /** The first that is open on a node shows. */
  toolbars: Entries<string, NodeBar>;
  editors: Entries<string, NodeEditor>;
  layers: Entries<string, NodeLayer>;
  /** By the action's id. An action without an entry is not listed. */
  toolbarActions: Entries<string, ToolbarActionHandler>;
  retries: Entries<string, SpecialRetry>;
  waveforms: Entries<'audioEdit', WaveformTool>;
}

export const useNodeRegistry = create<NodeRegistry>(() => ({
  bodies: {},
  newNodes: {},
  panels: {},
  toolbars: {},
  editors: {},
  layers: {},
  toolbarActions: {},
  retries: {},
  waveforms: {},
}));

/**
 * Adds entries, and answers how to take them out again:
 *
 *     registerNodeParts({ bodies: { comic: latePart(loadComicNodeCard) } })
 */
export function registerNodeParts(parts: Partial<NodeRegistry>): () => void {
  function change(update: (present: object, given: object) => object) {
    const registry = useNodeRegistry.getState();
    const lists = Object.keys(parts) as (keyof NodeRegistry)[];
    useNodeRegistry.setState(
      Object.fromEntries(lists.map(list => [list, update(registry[list], parts[list] ?? {})])),
    );
  }
  change((present, given) => ({ ...present, ...given }));
  return () =>
    change((present, given) =>
      Object.fromEntries(Object.entries(present).filter(([key]) => !(key in given))),
    );
}
