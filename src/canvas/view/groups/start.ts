import { Network } from 'lucide-react';
import { openDocument } from '@/canvas/model/openDocument';
import { together } from '@/common/together';
import { onWindowEvent } from '@/common/windowEvents';
import { registerCommands, type UserCommand } from '../commands/userCommands';
import { exitReferencePick } from '../modes/referencePick';
import { closeSave } from '../toolbox/dialogs/toolboxModalStore';
import { pasteToolbox } from '../toolbox/pasteToolbox';
import { handleAutoLayout } from './layout/autoLayout';

const autoLayout: UserCommand = {
  id: 'auto-layout',
  label: '自动整理',
  icon: Network,
  changesCanvas: true,
  isAvailable: () => openDocument.nodes.length > 0,
  run: handleAutoLayout,
};

/**
 * Adds the commands of groups and toolboxes to an open canvas. Answers how to stop, which also ends unfinished ones.
 */
export function startGroups(): () => void {
  return together(
    registerCommands([autoLayout]),
    onWindowEvent('toolbox-paste', request => void pasteToolbox(request)),
    closeSave,
    exitReferencePick,
  );
}
