import { type CopyOptions, copyRelatedSubgraph } from '../copies/copyRelatedSubgraph';
import { openDocument } from '../openDocument';
import { addToCanvas } from './addNodes';
import { createNewConnectionId, createNewNodeId } from './ids';
import { selectNodes } from './selectNodes';

/** Puts a copy of a node, or of a group with its members, on the canvas and selects it. Answers the copy's id. */
export function onDuplicate(
  nodeId: string,
  options: CopyOptions = { scope: 'self', keepExternalInputs: true },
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
  if (!copies || !copyId || !addToCanvas(copies)) return undefined;
  selectNodes([copyId]);
  return copyId;
}
