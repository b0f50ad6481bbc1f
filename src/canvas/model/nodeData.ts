import type { CanvasNode, CanvasNodeData } from './records';

/** A copy of the fields without those that are undefined: a field that is gone leaves no trace in what is saved. */
export function withoutUndefined<Fields extends object>(fields: Fields): Fields {
  return Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== undefined)) as Fields;
}

/** The node with some data fields changed; a field given as undefined is removed. */
export function withData(node: CanvasNode, patch: Partial<CanvasNodeData>): CanvasNode {
  return { ...node, data: withoutUndefined({ ...node.data, ...patch }) } as CanvasNode;
}
