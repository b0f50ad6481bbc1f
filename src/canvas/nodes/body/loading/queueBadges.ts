import { type CanvasNode, type ContentNode, isContent } from '@/canvas/model/records';
import { oncePer } from '@/common/oncePer';

const startOf = ({ data }: ContentNode) => data.loadingStartedAt ?? Number.MAX_SAFE_INTEGER;

/** Where each loading node stands among all of them, the earliest first. One pass serves every card. */
export const computeQueueBadges = oncePer((nodes: readonly CanvasNode[]): ReadonlyMap<string, string> => {
  const loading = nodes
    .filter((node): node is ContentNode => isContent(node) && node.data.status === 'loading')
    .sort((a, b) => startOf(a) - startOf(b));
  return new Map(loading.map(({ id }, index) => [id, `QUEUE ${index + 1}/${loading.length}`]));
});
