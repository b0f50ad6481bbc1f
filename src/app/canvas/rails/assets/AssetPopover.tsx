import { useVirtualizer } from '@tanstack/react-virtual';
import { Library, RefreshCw } from 'lucide-react';
import { useRef, useState } from 'react';
import { Chip } from '@/kit/controls/Chip';
import { IconButton } from '@/kit/controls/IconButton';
import { EmptyState } from '@/kit/status/EmptyState';
import { refreshAssets, useLibraryAssets } from '@/library/items/libraryAssets';
import { builtInLibraryCategories } from '@/storage/library/categories';
import type { LibraryItem } from '@/storage/library/records';
import { RailPanel } from '../RailPanel';
import { AssetTile } from './AssetTile';
import styles from './assets.module.css';

const everything = '全部';
const rowHeight = 148;

function AssetGrid({ assets }: { assets: readonly LibraryItem[] }) {
  const scroller = useRef<HTMLDivElement>(null);
  const rows = useVirtualizer({
    count: Math.ceil(assets.length / 2),
    getScrollElement: () => scroller.current,
    estimateSize: () => rowHeight,
  });
  const inView = rows.getVirtualItems();
  return (
    <div ref={scroller} className={styles.scroller}>
      <ul style={{ height: rows.getTotalSize(), paddingTop: inView[0]?.start, gridAutoRows: rowHeight }}>
        {inView
          .flatMap(({ index }) => assets.slice(2 * index, 2 * index + 2))
          .map(asset => (
            <AssetTile key={asset.id} asset={asset} />
          ))}
      </ul>
    </div>
  );
}

/** The asset library at a glance. Its tiles are dragged onto the canvas. */
export function AssetPopover() {
  const { libraryAssets: assets, isLoadingAssets: isLoading } = useLibraryAssets();
  const [category, setCategory] = useState(everything);
  const shown = category === everything ? assets : assets.filter(asset => asset.category === category);
  return (
    <RailPanel
      label="资产库"
      actions={
        <IconButton label="刷新" title="刷新" onClick={refreshAssets}>
          <RefreshCw className={isLoading ? styles.spinning : undefined} />
        </IconButton>
      }
    >
      <div className="cx-wrap cx-near">
        {[everything, ...builtInLibraryCategories].map(name => (
          <Chip key={name} selected={name === category} onSelect={() => setCategory(name)}>
            {name}
          </Chip>
        ))}
      </div>
      {shown.length > 0 ? (
        <AssetGrid key={category} assets={shown} />
      ) : (
        <EmptyState
          size="sm"
          icon={<Library />}
          title={isLoading ? '加载中...' : '暂无资产'}
          hint={
            <>
              在画布节点上右键点击
              <br />
              选择"保存到资产库"
            </>
          }
        />
      )}
    </RailPanel>
  );
}
