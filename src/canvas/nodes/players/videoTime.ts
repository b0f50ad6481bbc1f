/** The players' present times, by node id, for as long as a node has a player. */
export const videoTimeProviders = new Map<string, () => number>();

/** The time that a node's film shows, in seconds; 0 for a film without a player. */
export function currentVideoTime(nodeId: string): number {
  const time = videoTimeProviders.get(nodeId)?.() ?? 0;
  return Number.isFinite(time) && time > 0 ? time : 0;
}
