import { type CanvasNode, type ContentNode, isContent } from '@/canvas/model/records';

const computed = new WeakMap<readonly CanvasNode[], ReadonlyMap<string, string>>();

const startOf = ({ data }: ContentNode) => data.loadingStartedAt ?? Number.MAX_SAFE_INTEGER;

/** Where each loading node stands among all of them, the earliest first. One pass serves every card. */
export function computeQueueBadges(nodes: readonly CanvasNode[]): ReadonlyMap<string, string> {
  let badges = computed.get(nodes);
  if (!badges) {
    const loading = nodes
      .filter((node): node is ContentNode => isContent(node) && node.data.status === 'loading')
      .sort((a, b) => startOf(a) - startOf(b));
    badges = new Map(loading.map(({ id }, index) => [id, `QUEUE ${index + 1}/${loading.length}`]));
    computed.set(nodes, badges);
  }
  return badges;
}
