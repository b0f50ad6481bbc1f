import { openDocument } from '@/canvas/model/openDocument';
import type { CanvasNodeData } from '@/canvas/model/records';
import { canvasNodeIdPattern } from '@/common/canvasCommands';
import { isRecord } from '@/common/isRecord';
import { neighbours } from '../neighbours';
import { CanvasCommandError, type CommandArgs } from './records';

/** The agent's arguments are outside input: each is checked before it is used. */

export const invalid = (message: string) => new CanvasCommandError('INVALID_ARGS', message);

export const rejected = (message: string, data?: unknown) =>
  new CanvasCommandError('REJECTED', message, data);

export function requireArgsObject(value: unknown, name = 'args'): CommandArgs {
  if (!isRecord(value) || Array.isArray(value)) throw invalid(`${name} 必须是对象`);
  return value;
}

export const readParams = ({ params = {} }: CommandArgs): CommandArgs => requireArgsObject(params, 'params');

export const isNodeId = (value: unknown): value is string =>
  typeof value === 'string' && canvasNodeIdPattern.test(value);

export const isIntegerIn = (value: unknown, min: number, max: number): value is number =>
  Number.isInteger(value) && Number(value) >= min && Number(value) <= max;

export interface CommandNode {
  id: string;
  data: CanvasNodeData;
}

export function findCommandNode(id: string): CommandNode {
  const node = openDocument.node(id);
  if (!node)
    throw new CanvasCommandError('NODE_NOT_FOUND', `画布上没有节点 ${id}，请先用 tq_canvas_list 确认`);
  return { id, data: node.data as CanvasNodeData };
}

/** The node that the `id` argument names. */
export function readNodeIdArg({ id }: CommandArgs): CommandNode {
  if (!isNodeId(id)) throw invalid('id 必须是合法节点 id');
  return findCommandNode(id);
}

/**
 * The same node with its picture as its user sees it: that of a poster is drawn only when the work on it rests. Where a
 * layer is unreadable, the node still has its words and its last picture.
 */
export async function readShownNode(args: CommandArgs): Promise<CommandNode> {
  const { id } = readNodeIdArg(args);
  await neighbours.drawPictures([id], { isQuiet: true });
  return findCommandNode(id);
}

export function readNearNodeId({ nearNodeId }: CommandArgs): string | undefined {
  if (nearNodeId === undefined) return undefined;
  if (!isNodeId(nearNodeId)) throw invalid('nearNodeId 必须是合法节点 id');
  return nearNodeId;
}
