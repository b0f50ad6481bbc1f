import { useOpenNode } from '@/canvas/model/hooks';
import { isGroup } from '@/canvas/model/records';
import styles from './basics.module.css';

export function GroupFrame({ id }: { id: string }) {
  const node = useOpenNode(id);
  return <section className={styles.group}>{node && isGroup(node) && node.data.label}</section>;
}
