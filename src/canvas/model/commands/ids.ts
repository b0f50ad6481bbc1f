/** Nodes that are made in the same millisecond differ by the random end. */
export function createNewNodeId(): string {
  return `node-${Date.now()}-${Math.random().toString(36).slice(2, 8).padEnd(6, '0')}`;
}

export function createNewConnectionId(): string {
  return `c-${createNewNodeId()}`;
}
