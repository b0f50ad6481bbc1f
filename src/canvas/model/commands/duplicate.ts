import { type CopyOptions, copyRelatedSubgraph } from '../copies/copyRelatedSubgraph';
import { nameCopies } from '../copies/nameCopies';
import { openDocument } from '../openDocument';
import { addToCanvas } from './addNodes';
import { createNewConnectionId, createNewNodeId } from './ids';
import { selectNodes } from './selectNodes';

/** Puts copies of nodes, and of groups with their members, on the canvas and selects them. Answers the first copy's id. */
export function onDuplicate(
  nodeIds: string | readonly string[],
  options: CopyOptions = { scope: 'self', keepExternalInputs: true, keepFoldStacks: true },
): string | undefined {
  const { nodes, connections } = openDocument;
  const originals = [nodeIds].flat();
  const copies = copyRelatedSubgraph(
    originals,
    nodes,
    connections,
    createNewNodeId,
    createNewConnectionId,
    options,
  );
  if (!copies) return undefined;
  // A copy alone is mentioned by nobody, and starts without a name.
  const named = copies.nodes.length > 1 ? nameCopies(copies, nodes, nodes) : copies.nodes;
  if (!addToCanvas({ nodes: named, connections: copies.connections })) return undefined;
  const copyIds = originals.flatMap(id => copies.idMap.get(id) ?? []);
  selectNodes(copyIds);
  return copyIds[0];
}
