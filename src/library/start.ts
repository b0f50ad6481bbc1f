import { registerNodeParts } from '@/canvas/nodes/registry/nodeRegistry';
import { connectCommandNeighbours } from '@/canvas/view/commands/neighbours';
import { together } from '@/common/together';
import { onWindowEvents } from '@/common/windowEvents';
import { followLibraryAssets } from './items/libraryAssets';
import { closeSaveDialogs, handleOpenSaveModal, handleOpenTextSaveModal } from './saving/saveNode';
import { closeLibrary, openLibrary } from './window/windowState';

/** Joins the library to the canvas, for as long as a project is on screen. Answers how to stop. */
export function startLibrary(): () => void {
  return together(
    followLibraryAssets(),
    connectCommandNeighbours({ saveToLibrary: handleOpenSaveModal }),
    registerNodeParts({ toolbarActions: { save: {} } }),
    onWindowEvents({
      orvex_open_asset_library: openLibrary,
      orvex_save_node_to_library: ({ nodeId }) => handleOpenSaveModal(nodeId),
      orvex_open_text_save_modal: ({ nodeId }) => handleOpenTextSaveModal(nodeId),
    }),
    closeLibrary,
    closeSaveDialogs,
  );
}
