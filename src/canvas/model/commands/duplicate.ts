import { type CopyOptions, copyRelatedSubgraph } from '../copies/copyRelatedSubgraph';
import { nameCopies } from '../copies/nameCopies';
import { openDocument } from '../openDocument';
import { addToCanvas } from './addNodes';
import { createNewConnectionId, createNewNodeId } from './ids';
import { selectNodes } from './selectNodes';

/** Puts a copy of a node, or of a group with its members, on the canvas and selects it. Answers the copy's id. */
export function onDuplicate(
  nodeId: string,
  options: CopyOptions = { scope: 'self', keepExternalInputs: true, keepFoldStacks: true },
): string | undefined {
  const { nodes, connections } = openDocument;
  const copies = copyRelatedSubgraph(
    nodeId,
    nodes,
    connections,
    createNewNodeId,
    createNewConnectionId,
    options,
  );
  const copyId = copies?.idMap.get(nodeId);
  if (!copies || !copyId) return undefined;
  // A copy alone is mentioned by nobody, and starts without a name.
  const named = copies.nodes.length > 1 ? nameCopies(copies, nodes, nodes) : copies.nodes;
  if (!addToCanvas({ nodes: named, connections: copies.connections })) return undefined;
  selectNodes([copyId]);
  return copyId;
}
