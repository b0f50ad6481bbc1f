import { newNodeSize } from '@/canvas/model/commands/addNodes';
import type { CanvasNodeData } from '@/canvas/model/records';
import { createNodeImageActions } from '../shell/imageActions';
import { NodeToolbar } from './NodeToolbar';

interface DeckMemberToolbarProps {
  nodeId: string;
  data: CanvasNodeData;
  wrap?(run: () => void): () => void;
}

/** A card of a deck has no body of its own to work on: it gets the tools that open elsewhere. */
export function DeckMemberToolbar({ nodeId, data, wrap }: DeckMemberToolbarProps) {
  const actions = createNodeImageActions(nodeId, data, newNodeSize);
  return <NodeToolbar node={{ id: nodeId, data, actions, deckMember: true }} wrap={wrap} />;
}
