import { onDeleteNodes } from '@/canvas/model/commands/deleteNodes';
import { onDuplicate } from '@/canvas/model/commands/duplicate';
import { selectIfNeeded } from '@/canvas/model/commands/selectNodes';
import { isCanvasReadonly } from '@/canvas/model/readonlyState';
import { onWindowEvents, sendWindowEvent } from '@/common/windowEvents';
import { startImports } from '../import/start';
import { pasteClipboardImage } from '../import/systemClipboard';
import { closeCanvasMenu, openNodeMenu } from '../menus/openMenu';
import { startNodeRequests } from '../results/nodeRequests';
import { editCommands } from './editCommands';
import { groupingCommands } from './groupingCommands';
import { startShortcuts } from './keys/shortcuts';
import { mediaCommands } from './mediaCommands';
import { sourceCommands } from './sourceCommands';
import { registerCommands, runCommand } from './userCommands';
import { viewCommands } from './viewCommands';

const ownCommands = [editCommands, viewCommands, groupingCommands, sourceCommands, mediaCommands].flatMap(
  commands => Object.values(commands),
);

/** Keys, drops, pastes and the requests of nodes and tools, while a canvas is on screen. Answers how to stop. */
export function startCanvasCommands(): () => void {
  const stops = [
    registerCommands(ownCommands),
    startShortcuts(),
    startImports(),
    startNodeRequests(),
    closeCanvasMenu,
    onWindowEvents({
      orvex_duplicate_node: ({ nodeId }) => void onDuplicate(nodeId),
      orvex_delete_node: ({ nodeId }) => void onDeleteNodes([nodeId]),
      orvex_paste_node: () => runCommand(editCommands.paste),
      orvex_paste_clipboard_image: () => void (isCanvasReadonly() || pasteClipboardImage()),
      orvex_edit_image: picture => sendWindowEvent('orvex_open_image_editor', picture),
      orvex_close_context_menu: closeCanvasMenu,
      orvex_show_context_menu({ nodeId, ...point }) {
        selectIfNeeded(nodeId);
        openNodeMenu(point, nodeId);
      },
    }),
  ];
  return () => {
    for (const stop of stops) stop();
  };
}
