import { useState } from 'react';
import type { ToolbarMenuProps } from '@/canvas/nodes/registry/records';
import { PriceTag } from '@/generation/prices/view/PriceTag';
import { SegmentedControl } from '@/kit/controls/SegmentedControl';
import { MenuList } from '@/kit/overlays/MenuList';
import { Popover } from '@/kit/overlays/Popover';
import { openRegionTool } from '../view/region/regions';
import { layerSplitSizes, pricedSplitModelId, readLayerSplitSize, writeLayerSplitSize } from './channel';
import styles from './menu.module.css';

export function LayerSplitMenu({ node, anchor, takesFocus, onClose }: ToolbarMenuProps) {
  const [resolution, setResolution] = useState(readLayerSplitSize);
  const priced = (key: string, onSelect: () => void) => ({
    key,
    onSelect,
    label: (
      <span className="cx-row cx-ends cx-apart">
        {key}
        <PriceTag modelId={pricedSplitModelId()} taskType="IMG2IMG" resolution={resolution} />
      </span>
    ),
  });
  const items = [
    priced('自动拆分', node.actions.handleSplitLayers),
    priced('自定义拆分', () => openRegionTool(node.id)),
  ];

  return (
    <Popover open anchorEl={anchor} className="cx-panel" onClose={onClose}>
      <MenuList items={items} autoFocusFirst={takesFocus} onRequestCloseAll={onClose} />
      <div className={`cx-row cx-ends cx-apart ${styles.foot}`}>
        清晰度
        <SegmentedControl
          size="sm"
          aria-label="清晰度"
          value={resolution}
          options={layerSplitSizes.map(value => ({ value, label: value }))}
          onChange={value => {
            setResolution(value);
            writeLayerSplitSize(value);
          }}
        />
      </div>
    </Popover>
  );
}
