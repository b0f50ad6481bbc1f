import { Download, Pencil, Send, Trash2 } from 'lucide-react';
import { useState } from 'react';
import { createPortal } from 'react-dom';
import { DropdownMenu } from '@/kit/overlays/DropdownMenu';
import { zLayers } from '@/kit/zLayers';
import type { LibraryItem } from '@/storage/library/records';
import type { AssetActions } from './AssetCard';
import styles from './assets.module.css';
import { exportOneAsset } from './exportAssets';

export interface AssetMenuRequest {
  asset: LibraryItem;
  x: number;
  y: number;
}

interface AssetMenuProps extends AssetMenuRequest {
  actions: AssetActions;
  onClose(): void;
}

export function AssetMenu({ asset, x, y, actions, onClose }: AssetMenuProps) {
  const [anchor, setAnchor] = useState<Element | null>(null);
  const point = <span ref={setAnchor} className={styles.point} style={{ left: x, top: y }} />;
  return (
    <>
      {createPortal(point, document.body)}
      <DropdownMenu
        open
        onClose={onClose}
        anchorEl={anchor}
        gap={0}
        minWidth={140}
        zIndex={zLayers.MENU}
        items={[
          { key: 'insert', label: '插入画布', icon: <Send />, onSelect: () => actions.insert(asset) },
          { key: 'edit', label: '编辑', icon: <Pencil />, onSelect: () => actions.edit(asset) },
          { key: 'export', label: '导出', icon: <Download />, onSelect: () => exportOneAsset(asset) },
          {
            key: 'delete',
            label: '删除',
            icon: <Trash2 />,
            danger: true,
            onSelect: () => actions.remove(asset),
          },
        ]}
      />
    </>
  );
}
