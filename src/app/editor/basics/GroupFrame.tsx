/*
 * Draws a group with its label, read from the open document by id, and resize handles that show
 * while it is selected.
 */
import { type NodeProps, NodeResizer } from '@xyflow/react';
import { useOpenNode } from '@/canvas/model/hooks';
import { isGroup } from '@/canvas/model/records';
import styles from './basics.module.css';

export function GroupFrame({ id, selected }: NodeProps) {
  const node = useOpenNode(id);
  return (
    <section className={styles.group}>
      {node && isGroup(node) && node.data.label}
      <NodeResizer isVisible={selected} minWidth={200} minHeight={150} color="var(--brand)" />
    </section>
  );
}
