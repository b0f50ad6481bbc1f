/*
 * Offers copy and move as user commands. Each only sends a window event with the node and the
 * mode; the picker does the rest.
 */
import { FolderInput, FolderOutput } from 'lucide-react';
import type { CommandTarget, UserCommand } from '@/canvas/view/commands/userCommands';
import { sendWindowEvent } from '@/common/windowEvents';

/**
 * Without a node under the command nothing is sent.
 */
const openPicker =
  (mode: 'move' | 'copy') =>
  ({ node }: CommandTarget) =>
    node && sendWindowEvent('orvex_open_project_picker', { sourceNodeId: node.id, mode });

export const transferCommands: UserCommand[] = [
  { id: 'copy-to-project', label: '复制到项目', icon: FolderInput, run: openPicker('copy') },
  {
    id: 'move-to-project',
    label: '移动到项目',
    icon: FolderOutput,
    changesCanvas: true,
    run: openPicker('move'),
  },
];
