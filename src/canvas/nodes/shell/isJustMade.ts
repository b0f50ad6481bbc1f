const newForMs = 3000;

/** A node's id tells when it was made. */
export function isJustMade(nodeId: string): boolean {
  const age = Date.now() - Number(/^node-(\d+)/.exec(nodeId)?.[1]);
  return age < newForMs;
}
