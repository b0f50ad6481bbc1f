import { Grid3x3, Network } from 'lucide-react';
import { commandRow } from '@/canvas/view/commands/commandRow';
import { toggleSnapToGrid, useControlFlags } from '@/canvas/view/flow/controls/controlFlags';
import { handleAutoLayout } from '@/canvas/view/groups/layout/autoLayout';
import { type MenuItem, MenuList } from '@/kit/overlays/MenuList';
import type { RailPanelProps } from '../records';
import { projectCommands } from './projectCommands';
import { useClearRow } from './useClearRow';

/** The right rail's project menu: the files, and what concerns the canvas as a whole. */
export function ProjectMenu({ pinned, onRequestClose }: RailPanelProps) {
  const snapToGrid = useControlFlags(flags => flags.snapToGrid);
  const items: MenuItem[] = [
    { key: 'title', header: true, label: '项目管理 / PROJECT' },
    { ...commandRow(projectCommands.importProject), hint: '.json/.cvpkg' },
    { ...commandRow(projectCommands.exportPackage), hint: '.cvpkg' },
    { ...commandRow(projectCommands.exportJson), hint: 'JSON' },
    { key: 'before-canvas', separator: true },
    {
      key: 'snap',
      label: '网格吸附',
      icon: <Grid3x3 />,
      isOn: snapToGrid,
      keepOpen: true,
      onSelect: toggleSnapToGrid,
    },
    { key: 'layout', label: '自动整理布局', icon: <Network />, onSelect: handleAutoLayout },
    { key: 'before-clear', separator: true },
    useClearRow(),
  ];
  return (
    <MenuList
      aria-label="项目管理"
      items={items}
      minWidth={240}
      autoFocusFirst={pinned}
      onRequestCloseAll={onRequestClose}
    />
  );
}
