import { commandRow } from '@/canvas/view/commands/commandRow';
import { MenuList } from '@/kit/overlays/MenuList';
import type { RailPanelProps } from '../records';
import { projectCommands } from './projectCommands';
import { useClearRow } from './useClearRow';

/** The left rail's project menu. */
export function ProjectFileMenu({ pinned, onRequestClose }: RailPanelProps) {
  const items = [
    { key: 'title', header: true, label: '项目管理' },
    useClearRow(),
    commandRow(projectCommands.exportPackage),
    { ...commandRow(projectCommands.exportJson), label: '导出项目 (JSON)' },
    commandRow(projectCommands.importProject),
  ];
  return (
    <MenuList
      aria-label="项目"
      items={items}
      minWidth={200}
      autoFocusFirst={pinned}
      startKey={projectCommands.exportPackage.id}
      onRequestCloseAll={onRequestClose}
    />
  );
}
