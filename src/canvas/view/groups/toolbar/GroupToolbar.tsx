import { Clapperboard, CopyPlus, LayoutGrid, Ungroup } from 'lucide-react';
import type { CSSProperties } from 'react';
import { useOpenNode, useOpenNodesValue } from '@/canvas/model/hooks';
import { type GroupNode, isGroup } from '@/canvas/model/records';
import { Button } from '@/kit/controls/Button';
import { IconButton } from '@/kit/controls/IconButton';
import { DropdownMenu } from '@/kit/overlays/DropdownMenu';
import { Popover } from '@/kit/overlays/Popover';
import { usePopoverButton } from '@/kit/overlays/usePopoverButton';
import { zLayers } from '@/kit/zLayers';
import { groupArrangeOptions } from '../arrangeGroup';
import { groupActions, storyboardMembers, storyboardRefusal } from '../groupActions';
import { type GroupColor, groupColorAt, groupColorPalette } from '../groupColors';
import { BarDivider, SelectionBar } from '../selection/SelectionBar';
import { GroupRunButton } from './GroupRunButton';
import { GroupToolboxButton } from './GroupToolboxButton';
import { HintedButton } from './HintedButton';
import styles from './toolbar.module.css';

/** The bar above the one selected group. */
export function GroupToolbar({ groupId }: { groupId: string }) {
  const group = useOpenNode(groupId);
  const hasPictures = useOpenNodesValue(nodes => storyboardMembers(nodes, groupId).length > 0);
  if (!group || !isGroup(group)) return null;
  return (
    <SelectionBar label="分组工具">
      <ColorButton group={group} />
      <ArrangeButton group={group} />
      <BarDivider />
      <GroupRunButton groupId={groupId} />
      <GroupToolboxButton group={group} />
      <HintedButton
        iconLeft={<Clapperboard />}
        hint={hasPictures ? '按顺序生成多镜头视频节点' : storyboardRefusal}
        disabled={!hasPictures}
        onClick={() => groupActions.convertToStoryboard(groupId)}
      >
        转分镜组
      </HintedButton>
      <Button variant="ghost" size="sm" iconLeft={<Ungroup />} onClick={() => groupActions.ungroup(groupId)}>
        解组
      </Button>
      <Button
        variant="ghost"
        size="sm"
        iconLeft={<CopyPlus />}
        onClick={() => groupActions.duplicate(groupId)}
      >
        创建副本
      </Button>
    </SelectionBar>
  );
}

const Dot = ({ color }: { color: GroupColor }) => (
  <span className={styles.dot} style={{ '--solid': color.solid } as CSSProperties} />
);

function ColorButton({ group }: { group: GroupNode }) {
  const { button, popover } = usePopoverButton('dialog');
  const current = groupColorAt(group.data.colorIndex);
  return (
    <>
      <IconButton {...button} label="更改颜色" title="更改颜色">
        <Dot color={current} />
      </IconButton>
      <Popover {...popover} gap={10} zIndex={zLayers.MENU}>
        <div className={`cx-panel ${styles.swatches}`}>
          {groupColorPalette.map((color, index) => (
            <IconButton
              key={color.name}
              label={color.name}
              title={color.name}
              aria-pressed={color === current}
              autoFocus={color === current}
              onClick={() => {
                groupActions.setColor(group.id, index);
                popover.onClose();
                popover.anchorEl?.focus();
              }}
            >
              <Dot color={color} />
            </IconButton>
          ))}
        </div>
      </Popover>
    </>
  );
}

function ArrangeButton({ group }: { group: GroupNode }) {
  const { button, popover } = usePopoverButton('menu');
  return (
    <>
      <IconButton {...button} label="排列方式" title="排列方式">
        <LayoutGrid />
      </IconButton>
      <DropdownMenu
        {...popover}
        gap={10}
        zIndex={zLayers.MENU}
        aria-label="排列方式"
        items={groupArrangeOptions.map(({ value, label }) => ({
          key: value,
          label,
          selected: value === group.data.layout,
          onSelect: () => groupActions.arrange(group.id, value),
        }))}
      />
    </>
  );
}
