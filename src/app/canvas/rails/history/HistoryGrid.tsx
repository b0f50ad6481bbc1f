import { History } from 'lucide-react';
import { MediaThumb } from '@/canvas/view/mentions/thumbs';
import { EmptyState } from '@/kit/status/EmptyState';
import styles from './history.module.css';
import type { GenerationHistoryItem } from './historyItems';

export function NoHistory() {
  return <EmptyState size="sm" className={styles.empty} icon={<History />} title="暂无生成记录" />;
}

interface HistoryGridProps {
  items: readonly GenerationHistoryItem[];
  onFocusNode(nodeId: string): void;
}

export function HistoryGrid({ items, onFocusNode }: HistoryGridProps) {
  if (items.length === 0) return <NoHistory />;
  return (
    <div className={styles.grid}>
      {items.map(({ nodeId, tab, thumb, name, prompt }) => (
        <button
          key={nodeId}
          type="button"
          title={prompt || name}
          aria-label={prompt || name || '（未命名）'}
          className={styles.tile}
          onClick={() => onFocusNode(nodeId)}
        >
          <MediaThumb kind={tab} url={thumb} />
          {/* One sound looks like the next. */}
          {tab === 'audio' && <span>{name || prompt}</span>}
        </button>
      ))}
    </div>
  );
}
