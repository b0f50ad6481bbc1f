import { isCanvasReadonly } from '@/canvas/model/readonlyState';
import { registerNodeParts } from '@/canvas/nodes/registry/nodeRegistry';
import { hostedOverlay } from '../frame/hostedOverlay';
import type { WorkbenchEntry } from '../frame/records';

export const collageEntry: WorkbenchEntry = {
  overlays: [
    hostedOverlay({
      opensOn: 'orvex_open_collage_editor',
      // The request may name no node, as the one from the side rail.
      request: detail => (isCanvasReadonly() ? undefined : detail),
      load: async () => (await import('./view/CollageEditor')).CollageEditor,
      closesWith: 'project',
      holdsCanvas: true,
    }),
  ],
  startCanvas: () => registerNodeParts({ toolbarActions: { collage: {} } }),
};
