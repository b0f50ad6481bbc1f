import { connectEdge } from '@/canvas/model/commands/edges';
import { canConnect } from '@/canvas/model/connections';
import { openDocument } from '@/canvas/model/openDocument';
import { isCanvasReadonly } from '@/canvas/model/readonlyState';
import { checkReferenceAccepted } from '@/generation/rules/referenceAcceptance';
import { toast } from '@/kit/dialogs/toast';
import { viewNeighbours } from '../../neighbours';

export interface NodePair {
  source: string;
  target: string;
}

/** The nodes that a drawn line connects: a deck stands for the card on top. */
export function orientConnection({ source, target }: NodePair): NodePair {
  const { resolveDeckFaceNode } = viewNeighbours;
  return { source: resolveDeckFaceNode(source), target: resolveDeckFaceNode(target) };
}

/** The pair that a line from a handle to another node proposes. */
export function proposedPair(startId: string, handleType: 'source' | 'target', otherId: string): NodePair {
  return handleType === 'source'
    ? { source: startId, target: otherId }
    : { source: otherId, target: startId };
}

const acceptance = ({ source, target }: NodePair) =>
  checkReferenceAccepted(openDocument.node(source), openDocument.node(target));

const canJoin = ({ source, target }: NodePair) =>
  canConnect(source, target, openDocument.nodes, openDocument.connections);

export function isValidConnection(proposed: NodePair): boolean {
  const pair = orientConnection(proposed);
  return proposed.source !== proposed.target && canJoin(pair) && acceptance(pair).allowed;
}

/** A connection is dashed while its target is being made from it. */
function isConnectionAnimated(targetId: string): boolean {
  return openDocument.node(targetId)?.data.status === 'loading';
}

/** Makes the connection that the user drew. Most refusals were shown while drawing; a lock tells its reason. */
export function connectByHand(proposed: NodePair): void {
  const pair = orientConnection(proposed);
  if (isCanvasReadonly() || !canJoin(pair)) return;
  const verdict = acceptance(pair);
  if (verdict.allowed) connectEdge(pair.source, pair.target, { animated: isConnectionAnimated(pair.target) });
  else if (verdict.blockedByLock && verdict.reason) toast.warning(verdict.reason, { position: 'center' });
}

/** The shortest line, in pixels: a shorter one is a click on its handle. */
export const clickDistance = 8;

/** A line that was drawn into the void asks what shall stand there, and so does a click on a handle. */
export function shouldOpenConnectDropMenu(drop: { droppedOnNode: boolean; dragDistance: number }): boolean {
  return !drop.droppedOnNode || drop.dragDistance < clickDistance;
}
