import type { OnConnectEnd, OnConnectStart } from '@xyflow/react';
import { isCanvasReadonly } from '@/canvas/model/readonlyState';
import { sendWindowEvent } from '@/common/windowEvents';
import { openConnectDropMenu } from '../../menus/openMenu';
import { type ClientPoint, viewNeighbours } from '../../neighbours';
import { contentNodeAt } from '../projection/layout';
import { projection } from '../projection/projection';
import { canvasViewport } from '../viewport/canvasViewport';
import { clickDistance, connectByHand, type NodePair, proposedPair } from './connectionRules';

const sparkDistance = 24;

interface Line {
  nodeId: string;
  handleType: 'source' | 'target';
  start: ClientPoint | undefined;
  hasMetHandle?: boolean;
}

let drawing: Line | undefined;

function pointOf(event: MouseEvent | TouchEvent): ClientPoint | undefined {
  const point = 'changedTouches' in event ? event.changedTouches[0] : event;
  return point && { clientX: point.clientX, clientY: point.clientY };
}

export const onConnectStart: OnConnectStart = (event, { nodeId, handleType }) => {
  if (!nodeId || !handleType) return;
  drawing = { nodeId, handleType, start: pointOf(event) };
  projection.hold(nodeId);
};

/** The line ended on a handle. The kit tells this before it tells the end. */
export function onConnect(pair: NodePair): void {
  connectByHand(pair);
  if (drawing) drawing.hasMetHandle = true;
}

function askForNextNode({ nodeId, handleType }: Line, at: ClientPoint, place?: { anchorId: string }) {
  const sourceNodeId = handleType === 'source' ? viewNeighbours.resolveDeckFaceNode(nodeId) : nodeId;
  openConnectDropMenu({ ...at, ...place, sourceNodeId });
}

/** A line that ends anywhere on a node connects as one that ends on its handle. */
export const onConnectEnd: OnConnectEnd = (event, { toHandle }) => {
  const line = drawing;
  const end = pointOf(event);
  drawing = undefined;
  if (!line || !end || (!line.hasMetHandle && isCanvasReadonly())) return;
  const { nodeId, handleType, start = end } = line;
  const dragDistance = Math.hypot(end.clientX - start.clientX, end.clientY - start.clientY);
  if (dragDistance >= sparkDistance) sendWindowEvent('connectDropSpark', end);
  if (line.hasMetHandle) return;

  if (dragDistance < clickDistance) {
    if (handleType === 'source') askForNextNode(line, end, { anchorId: nodeId });
    return;
  }
  const underId = contentNodeAt(projection.layout(), canvasViewport.screenToFlow(end))?.id;
  // A handle stands beside its node: a line that it has refused didn't end in the void.
  const otherId = underId ?? (toHandle && toHandle.type !== handleType ? toHandle.nodeId : undefined);
  if (otherId && otherId !== nodeId) connectByHand(proposedPair(nodeId, handleType, otherId));
  else if (!underId && (!toHandle || toHandle.nodeId === nodeId)) askForNextNode(line, end);
};
