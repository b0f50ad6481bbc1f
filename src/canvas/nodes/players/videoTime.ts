/** By node id: where its player stands, for as long as the node has one. */
export const videoTimeProviders = new Map<string, () => number>();

/** In seconds; the start for a film that isn't being played. */
export function currentVideoTime(nodeId: string): number {
  const time = videoTimeProviders.get(nodeId)?.() ?? 0;
  return Number.isFinite(time) && time > 0 ? time : 0;
}
