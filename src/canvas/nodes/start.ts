import { openDocument } from '@/canvas/model/openDocument';
import { registerCommands } from '@/canvas/view/commands/userCommands';
import { together } from '@/common/together';
import { onWindowEvents } from '@/common/windowEvents';
import { addLeaveGuard } from '@/projects/leaving/leaveGuards';
import { holdsDrawings, leaveDrawings } from './editors/drawing/leaveDrawings';
import { startEditorKeys } from './editors/editorKeys';
import { mediaInfoCommand } from './files/MediaInfoDialog';
import {
  closeGenerationCard,
  generationCardStore,
  isGenerationCardOpen,
  openGenerationCard,
} from './generationCardStore';
import { VideoFrameMenu } from './players/VideoFrameMenu';
import { registerNodeParts } from './registry/nodeRegistry';
import type { NodePanel } from './registry/records';
import { GenerationLine } from './run/details/GenerationDetailsPanel';
import { startRenaming } from './shell/nodeName';
import { startNodeTools } from './toolbar/start';
import { startNodeToolClosing } from './tools/nodeTool';

const genInfo: NodePanel = {
  Panel: GenerationLine,
  // A deck's own buttons hang there.
  isOpen: ({ id, data }) => isGenerationCardOpen(id) && !data.foldStack,
  subscribe: listener => generationCardStore.subscribe(listener),
};

function closeCardOnPaneClick({ target }: MouseEvent) {
  if (target instanceof Element && target.matches('.react-flow__pane')) closeGenerationCard();
}

/** Hears the requests that are meant for content nodes, also for those off screen. Answers how to stop. */
export function startNodes(): () => void {
  window.addEventListener('click', closeCardOnPaneClick, true);
  return together(
    onWindowEvents({
      orvex_focus_generation_info: ({ nodeId }) => openGenerationCard(nodeId),
      orvex_start_node_rename({ nodeId }) {
        if (openDocument.node(nodeId)?.type === 'UNIVERSAL') startRenaming(nodeId);
      },
    }),
    registerNodeParts({ toolbarActions: { frame: { Menu: VideoFrameMenu } }, panels: { genInfo } }),
    registerCommands([mediaInfoCommand]),
    startNodeTools(),
    startNodeToolClosing(),
    startEditorKeys(),
    addLeaveGuard({
      save: async () => {},
      leave: () => leaveDrawings(),
      holdsUnsaved: () => holdsDrawings(),
    }),
    // The card may stand just where the result of its node's next run appears.
    openDocument.subscribe('nodeIds', closeGenerationCard),
    // A click opens it unseen, behind the node's own card, and it would come out when another node is selected.
    openDocument.subscribe('selectedNodeIds', () => {
      if (!openDocument.selectedNodeIds.every(isGenerationCardOpen)) closeGenerationCard();
    }),
    () => window.removeEventListener('click', closeCardOnPaneClick, true),
  );
}
