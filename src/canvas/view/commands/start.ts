import { together } from '@/common/together';
import { startImports } from '../import/start';
import { closeCanvasMenu } from '../menus/openMenu';
import { startNodeRequests } from '../results/nodeRequests';
import { editCommands } from './editCommands';
import { groupingCommands } from './groupingCommands';
import { startShortcuts } from './keys/shortcuts';
import { mediaCommands } from './mediaCommands';
import { sourceCommands } from './sourceCommands';
import { registerCommands } from './userCommands';
import { viewCommands } from './viewCommands';

const ownCommands = [editCommands, viewCommands, groupingCommands, sourceCommands, mediaCommands].flatMap(
  commands => Object.values(commands),
);

/** Keys, drops, pastes and the requests of nodes and tools, while a canvas is on screen. Answers how to stop. */
export function startCanvasCommands(): () => void {
  return together(
    registerCommands(ownCommands),
    startShortcuts(),
    startImports(),
    startNodeRequests(),
    closeCanvasMenu,
  );
}
