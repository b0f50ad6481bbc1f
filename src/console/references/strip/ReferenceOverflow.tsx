import { rectSortingStrategy, SortableContext } from '@dnd-kit/sortable';
import { TriangleAlert } from 'lucide-react';
import { mediaKindLabels } from '@/common/mediaTypes';
import { Popover } from '@/kit/overlays/Popover';
import { usePopoverButton } from '@/kit/overlays/usePopoverButton';
import type { ByKind } from '../records';
import { mediaKinds } from '../selection/kinds';
import { type NumberedItem, ReferenceThumb } from './ReferenceThumb';
import styles from './strip.module.css';
import thumbStyles from './thumb.module.css';

interface ReferenceOverflowProps {
  items: NumberedItem[];
  hiddenCount: number;
  limits?: ByKind<number>;
}

const idPrefix = 'all:';

function KindGroup({ word, items, limit }: { word: string; items: NumberedItem[]; limit?: number }) {
  const excess = items.filter(item => item.isOverLimit).length;
  return (
    <section>
      <header>
        {word} {limit === undefined ? items.length : `${items.length}/${limit}`}
        {excess > 0 && <em>超出上限，提交前请移除 {excess} 个</em>}
      </header>
      <ul>
        <SortableContext
          items={items.map(({ item }) => idPrefix + item.nodeId)}
          strategy={rectSortingStrategy}
        >
          {items.map(numbered => (
            <ReferenceThumb key={numbered.item.nodeId} {...numbered} idPrefix={idPrefix} />
          ))}
        </SortableContext>
      </ul>
    </section>
  );
}

/** The strip's last tile when it can't show everything, and the dialog with all references. */
export function ReferenceOverflow({ items, hiddenCount, limits }: ReferenceOverflowProps) {
  const { button, popover } = usePopoverButton('dialog');
  return (
    <li>
      <button
        {...button}
        type="button"
        className={thumbStyles.tile}
        title={hiddenCount > 0 ? '查看全部参考素材' : '有素材超出上限，点击查看'}
        aria-label={
          hiddenCount > 0 ? `还有 ${hiddenCount} 个参考素材，点击查看全部` : '有参考素材超出上限，点击查看'
        }
        data-over-limit={items.some(item => item.isOverLimit) || undefined}
      >
        {hiddenCount > 0 ? <b>+{hiddenCount}</b> : <TriangleAlert size={16} />}
      </button>
      <Popover {...popover} placement="top" align="center">
        <div role="dialog" aria-label="全部参考素材" className={`cx-panel ${styles.all}`}>
          {mediaKinds.map(kind => {
            const own = items.filter(({ item }) => item.kind === kind);
            return (
              own.length > 0 && (
                <KindGroup key={kind} word={mediaKindLabels[kind]} items={own} limit={limits?.[kind]} />
              )
            );
          })}
        </div>
      </Popover>
    </li>
  );
}
