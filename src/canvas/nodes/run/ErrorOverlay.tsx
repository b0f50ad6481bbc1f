import { hasNodeContent } from '@/canvas/model/nodeContent';
import { ErrorCard } from '@/kit/status/ErrorCard';
import type { NodeView } from '../registry/records';
import styles from './errorOverlay.module.css';

/** Why the node's run failed. A result that is there is never covered. */
export function ErrorOverlay({ node: { data } }: { node: NodeView }) {
  if (data.status !== 'error' || hasNodeContent(data)) return null;
  return (
    <div className={styles.overlay}>
      <ErrorCard title={data.errorMessage || '生成失败'} />
    </div>
  );
}
