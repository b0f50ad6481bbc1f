import { FolderInput, Group, SquareDashed, Ungroup } from 'lucide-react';
import { openDocument } from '@/canvas/model/openDocument';
import { isContent, isGroup } from '@/canvas/model/records';
import { handleAddNodeToGroup } from '../flow/grouping/addToGroup';
import { handleCreateGroup, handleGroupSelected, handleUngroup } from '../flow/grouping/groupCommands';
import { selectedNodes } from '../flow/selecting/selectionSummary';
import type { UserCommand } from './userCommands';

export const groupingCommands = {
  group: {
    id: 'group-selected',
    label: '将选中节点打组',
    icon: Group,
    shortcut: 'group',
    tone: 'brand',
    changesCanvas: true,
    // The keys also frame a single node; the menu of the pane offers an empty group instead.
    isAvailable: ({ node, point }) => openDocument.selectedNodeIds.length > (point && !node ? 1 : 0),
    run: () => handleGroupSelected(),
  },
  createGroup: {
    id: 'create-group',
    label: '创建分组',
    icon: SquareDashed,
    tone: 'brand',
    changesCanvas: true,
    isAvailable: () => openDocument.selectedNodeIds.length <= 1,
    run: ({ point }) => point && handleCreateGroup(point),
  },
  ungroup: {
    id: 'ungroup',
    label: () => (selectedNodes().some(isGroup) ? '解组' : '移出分组'),
    icon: Ungroup,
    shortcut: 'ungroup',
    changesCanvas: true,
    isAvailable: () => selectedNodes().some(node => isGroup(node) || node.parentId),
    run: () => handleUngroup(),
  },
  addToGroup: {
    id: 'add-to-group',
    label: '加入最近的分组',
    icon: FolderInput,
    changesCanvas: true,
    isAvailable: ({ node }) =>
      Boolean(node && isContent(node) && !node.parentId && openDocument.nodes.some(isGroup)),
    run: ({ node }) => node && handleAddNodeToGroup(node.id),
  },
} satisfies Record<string, UserCommand>;
