import { useDeckFaces, useDeckIndex } from '@/canvas/fold/faces/foldDeckStores';
import { useOpenNode } from '@/canvas/model/hooks';
import { hasNodeMedia } from '@/canvas/model/nodeContent';
import { isContent } from '@/canvas/model/records';
import type { NodeView } from '../registry/records';
import { createNodeImageActions } from '../shell/imageActions';
import { NodeToolbar } from './NodeToolbar';

/** The toolbar of the card on top of a deck. Without a body of its own, the card gets the tools that open elsewhere. */
export function DeckMemberToolbar({ node: deck }: { node: NodeView }) {
  const face = useDeckFaces(deck.id)[useDeckIndex(deck.id)];
  const card = useOpenNode(face?.id ?? deck.id);
  if (!card || !isContent(card) || !hasNodeMedia(card.data)) return null;
  const { id, data } = card;
  return (
    <NodeToolbar
      key={id}
      node={{ id, data, actions: createNodeImageActions(id, data, deck.size), deckMember: true }}
    />
  );
}
