/*
 * Starts everything that works behind the canvas and bundles the stop functions into one. It is
 * also where the canvas learns of its neighbours: the console's panel, the node search, the layer
 * history and the commands of other rooms are passed in here. CanvasEditor runs it as a layout
 * effect, so the returned function is the effect's cleanup.
 */
import { startFolds } from '@/canvas/fold/start';
import { startLauncherReset } from '@/canvas/model/launcherReset';
import { openDocument } from '@/canvas/model/openDocument';
import { undoRouter } from '@/canvas/model/openHistory';
import { peekCanvasReadonly, subscribeToReadonly } from '@/canvas/model/readonlyState';
import { startNodes } from '@/canvas/nodes/start';
import { registerCommands } from '@/canvas/view/commands/userCommands';
import { startGroups } from '@/canvas/view/groups/start';
import { connectViewNeighbours } from '@/canvas/view/neighbours';
import { together } from '@/common/together';
import { updateControlPanelVisibility } from '@/console/shell/visibility';
import { startLibrary } from '@/library/start';
import { publishCommands } from '@/market/publish/publishCommands';
import { updateNodeData } from '@/projects/services';
import { workbenchEntries } from '@/workbenches/entries';
import { layerHistory } from '@/workbenches/layers/stack/history';
import { saveMediaCommand } from './cloud/saveMediaCommand';
import { startCommands } from './commands';
import { toggleNodeSearch } from './search/nodeSearch';
import { transferCommands } from './transfer/transferCommands';

/** Starts the services that run while a project's canvas is on screen, and draw nothing. Answers how to stop. */
export function startCanvasServices(): () => void {
  // The arguments are evaluated from top to bottom, so the undo router and the view's neighbours
  // are connected before commands, folds, groups and nodes start. A workbench without startCanvas
  // contributes an empty function, since each entry has to be something that can be called to
  // stop.
  return together(
    undoRouter.connect({ layerHistory }),
    connectViewNeighbours({ updateControlPanelVisibility, openNodeSearch: toggleNodeSearch }),
    startCommands(),
    registerCommands([...transferCommands, saveMediaCommand, ...publishCommands]),
    startFolds(),
    startGroups(),
    startNodes(),
    startLibrary(),
    ...workbenchEntries.map(({ startCanvas }) => startCanvas?.() ?? (() => {})),
    startLauncherReset({
      document: openDocument,
      updateNodeData,
      isReadonly: peekCanvasReadonly,
      subscribeToReadonly,
    }),
  );
}
