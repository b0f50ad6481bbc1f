import { Images } from 'lucide-react';
import { useState } from 'react';
import { Button } from '@/kit/controls/Button';
import { SearchInput } from '@/kit/controls/SearchInput';
import { CardGrid } from '@/kit/lists/CardGrid';
import { Modal } from '@/kit/overlays/Modal';
import { EmptyState } from '@/kit/status/EmptyState';
import { useAssetSearch } from '@/storage/library/assetSearch';
import type { PickableImage } from '../records';
import styles from './dialogs.module.css';
import { ImageCard } from './ImageCard';

export interface ImageReferencePickerProps {
  open: boolean;
  title: string;
  loading?: boolean;
  items: readonly PickableImage[];
  emptyTitle: string;
  emptyHint?: string;
  onPick?(item: PickableImage): void;
  onClose(): void;
  /** Several are selected, and confirmed in that order. */
  multiple?: { max?: number; onConfirm(items: PickableImage[]): void };
  zIndex?: number;
}

/** Lets the user choose among pictures by their looks and names. Each opening begins afresh. */
export function ImageReferencePicker({ open, ...props }: ImageReferencePickerProps) {
  return open && <OpenPicker {...props} />;
}

function OpenPicker(props: Omit<ImageReferencePickerProps, 'open'>) {
  const { title, loading, items, emptyTitle, emptyHint, onPick, onClose, multiple, zIndex } = props;
  const [search, setSearch] = useState('');
  const [selected, setSelected] = useState<PickableImage[]>([]);
  const matchesSearch = useAssetSearch();
  const found = items.filter(item => matchesSearch(item, search));
  const room = (multiple?.max ?? Infinity) - selected.length;

  function cardOf(item: PickableImage) {
    const { id, name, url } = item;
    if (!multiple)
      return <ImageCard url={url} name={name} title={`选用「${name}」`} onClick={() => onPick?.(item)} />;
    const others = selected.filter(other => other.id !== id);
    const isSelected = others.length < selected.length;
    return (
      <ImageCard
        url={url}
        name={name}
        title={`${isSelected ? '取消选择' : '选择'}「${name}」`}
        aria-pressed={isSelected}
        disabled={!isSelected && room <= 0}
        onClick={() => setSelected(isSelected ? others : [...others, item])}
      />
    );
  }

  const footer = multiple && (
    <>
      <span className={`cx-second ${styles.tally}`}>
        已选 {selected.length} 张{room <= 0 ? '，已达上限' : room < Infinity && `，还可再选 ${room} 张`}
      </span>
      <Button variant="secondary" onClick={onClose}>
        取消
      </Button>
      <Button variant="primary" disabled={selected.length === 0} onClick={() => multiple.onConfirm(selected)}>
        添加
      </Button>
    </>
  );

  return (
    <Modal open sub title={title} width={720} zIndex={zIndex} onClose={onClose} footer={footer}>
      <div className={styles.form}>
        <SearchInput value={search} onChange={setSearch} placeholder="搜索图片名称" ariaLabel="搜索参考图" />
        <div className={styles.pictures}>
          {loading || found.length === 0 ? (
            <div className={styles.vacant}>
              {loading ? (
                '加载中…'
              ) : items.length > 0 ? (
                <EmptyState icon={<Images />} title="没有匹配的图片" />
              ) : (
                <EmptyState icon={<Images />} title={emptyTitle} hint={emptyHint} />
              )}
            </div>
          ) : (
            <CardGrid
              items={found}
              keyOf={({ id }) => id}
              leastWidth={120}
              gap={4}
              heightOf={width => 0.75 * width + 30}
              renderCard={cardOf}
            />
          )}
        </div>
      </div>
    </Modal>
  );
}
