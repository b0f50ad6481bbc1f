import { useState } from 'react';
import { PriceTag } from '@/generation/prices/view/PriceTag';
import { SegmentedControl } from '@/kit/controls/SegmentedControl';
import { MenuList } from '@/kit/overlays/MenuList';
import { Popover } from '@/kit/overlays/Popover';
import { nodesNeighbours } from '../neighbours';
import type { ToolbarMenuProps } from '../registry/records';
import styles from './bar.module.css';

export function LayerSplitMenu({ node, anchor, takesFocus, onClose }: ToolbarMenuProps) {
  const { layerSplit } = nodesNeighbours;
  const [resolution, setResolution] = useState(() => layerSplit?.readResolution() ?? '');
  if (!layerSplit) return null;
  const { resolutions, openCustomSplit } = layerSplit;

  const priced = (key: string, onSelect: () => void) => ({
    key,
    onSelect,
    label: (
      <span className={styles.menuRow}>
        {key}
        <PriceTag modelId={layerSplit.modelId()} taskType="IMG2IMG" resolution={resolution} />
      </span>
    ),
  });
  const items = [
    priced('自动拆分', node.actions.handleSplitLayers),
    ...(openCustomSplit ? [priced('自定义拆分', () => openCustomSplit(node.id))] : []),
  ];

  return (
    <Popover open anchorEl={anchor} className="cx-panel" onClose={onClose}>
      <MenuList items={items} autoFocusFirst={takesFocus} onRequestCloseAll={onClose} />
      {resolutions.length > 1 && (
        <div className={`${styles.menuRow} ${styles.menuFoot}`}>
          清晰度
          <SegmentedControl
            size="sm"
            aria-label="清晰度"
            value={resolution}
            options={resolutions.map(value => ({ value, label: value }))}
            onChange={value => {
              setResolution(value);
              layerSplit.writeResolution(value);
            }}
          />
        </div>
      )}
    </Popover>
  );
}
