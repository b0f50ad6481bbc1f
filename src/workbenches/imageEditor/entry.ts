/*
 * Describes two overlays, the image editor and the picker for its source, and adds the edit action
 * to node toolbars while a canvas is on the screen.
 */
import { isCanvasReadonly } from '@/canvas/model/readonlyState';
import { registerNodeParts } from '@/canvas/nodes/registry/nodeRegistry';
import { hostedOverlay } from '../frame/hostedOverlay';
import type { WorkbenchEntry } from '../frame/records';

export const imageEditorEntry: WorkbenchEntry = {
  overlays: [
    hostedOverlay({
      opensOn: 'orvex_open_image_editor',
      // Retouching needs the picture's node. Editing needs only a canvas that can take the result.
      request: image => ((image.mode && image.nodeId) || isCanvasReadonly() ? undefined : image),
      // A request whose `nodeId` isn't on the canvas gives no node to watch, so the editor then
      // closes by itself only when another project opens.
      load: async () => (await import('./view/ImageEditor')).ImageEditor,
      closesWith: 'node',
      holdsCanvas: true,
    }),
    hostedOverlay({
      opensOn: 'orvex_pick_image_to_edit',
      load: async () => (await import('./picker/ImageEditSourcePicker')).ImageEditSourcePicker,
      closesWith: 'project',
      holdsCanvas: true,
    }),
  ],
  // The registration's result is handed on as the way to stop.
  startCanvas: () => registerNodeParts({ toolbarActions: { edit: {} } }),
};
