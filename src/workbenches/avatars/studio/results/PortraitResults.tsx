/*
 * Lists portrait batches, either those begun in this session or the whole history, with a switch
 * between the two. The store supplies the ids and the parent supplies the view and the session's
 * ids, so nothing is kept here. The id list stays the same while pictures arrive, and each card
 * reads its own batch. An empty list gets a message that depends on the view and, in the history,
 * on whether the records could be loaded.
 */
import { ImagePlus } from 'lucide-react';
import { SegmentedControl } from '@/kit/controls/SegmentedControl';
import { CardGrid } from '@/kit/lists/CardGrid';
import { EmptyState } from '@/kit/status/EmptyState';
import type { StudioModel } from '../portraits/options';
import { usePortraitBatchIds, usePortraitsAvailable } from '../services';
import type { ResultsView } from '../usePortraitStudio';
import { type BatchActions, PortraitBatchView } from './PortraitBatchView';
import styles from './results.module.css';

interface PortraitResultsProps {
  view: ResultsView;
  models: readonly StudioModel[];
  /** Begun since the studio was opened. */
  sessionBatchIds: readonly string[];
  /**
   * Passed unchanged to each batch view.
   */
  actions: BatchActions;
  /**
   * The parent must answer with a new view, for the switch shows the value it is given.
   */
  onViewChange(view: ResultsView): void;
}

const views: { value: ResultsView; label: string }[] = [
  { value: 'session', label: '本次生成' },
  { value: 'history', label: '历史记录' },
];

/** The portraits, the newest first. Each batch follows its own pictures; only those in view are in the page. */
export function PortraitResults({
  view,
  models,
  sessionBatchIds,
  actions,
  onViewChange,
}: PortraitResultsProps) {
  // Read for both views: the history shows it whole along with its length, the session filters it.
  const allIds = usePortraitBatchIds();
  // Matters just for an empty history, where it separates "no records yet" from "records can't be
  // read".
  const isAvailable = usePortraitsAvailable();
  // Filtering the stored list, not showing sessionBatchIds directly, keeps the newest first and
  // leaves out batches that have been removed. With allIds c, b, a and session ids a, c the result
  // is c, a.
  const ids = view === 'history' ? allIds : allIds.filter(id => sessionBatchIds.includes(id));

  return (
    <section aria-label="生成结果" className={styles.results}>
      <header className={`cx-row cx-apart ${styles.head}`}>
        <SegmentedControl size="sm" aria-label="显示" value={view} options={views} onChange={onViewChange} />
        {view === 'history' && <span className="cx-note">共 {allIds.length} 条记录</span>}
      </header>
      {ids.length > 0 && (
        <CardGrid
          className={styles.batches}
          items={ids}
          keyOf={id => id}
          leastWidth={Infinity}
          gap={24}
          heightOf={() => 356}
          renderCard={id => <PortraitBatchView id={id} models={models} actions={actions} />}
        />
      )}
      {ids.length === 0 &&
        (view === 'session' ? (
          <EmptyState
            className={styles.empty}
            icon={<ImagePlus size={28} />}
            title="点击生成"
            hint="填写参数并点击「生成」，你的数字人将出现在这里"
          />
        ) : (
          <EmptyState
            className={styles.empty}
            icon={<ImagePlus size={28} />}
            title={isAvailable ? '暂无生成记录' : '本机存储不可用'}
            hint={!isAvailable && '暂时无法读取生成记录，请重启 Tavrel 后重试'}
          />
        ))}
    </section>
  );
}
