import { useCallback, useSyncExternalStore } from 'react';
import { together } from '@/common/together';
import type { NodeSwitch, NodeView } from './records';

/** The keys of the entries that are open on this node. The node draws again only when they change. */
export function useOpenEntries<Key extends string>(
  entries: Partial<Record<Key, NodeSwitch>>,
  node: NodeView,
): Key[] {
  const subscribe = useCallback(
    (listener: () => void) => {
      return together(
        ...Object.values<NodeSwitch | undefined>(entries).map(entry => entry?.subscribe?.(listener, node.id)),
      );
    },
    [entries, node.id],
  );
  const openKeys = useSyncExternalStore(subscribe, () =>
    (Object.keys(entries) as Key[]).filter(key => entries[key]?.isOpen(node)).join('\n'),
  );
  return openKeys ? (openKeys.split('\n') as Key[]) : [];
}
