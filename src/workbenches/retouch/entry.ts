import { isCanvasReadonly } from '@/canvas/model/readonlyState';
import { registerNodeParts } from '@/canvas/nodes/registry/nodeRegistry';
import { latePart } from '@/kit/late/latePart';
import { hostedOverlay } from '../frame/hostedOverlay';
import type { WorkbenchEntry } from '../frame/records';
import type { RetouchedNode } from './records';

const Menu = latePart(async () => (await import('./view/RetouchMenu')).RetouchMenu);

export const retouchEntry: WorkbenchEntry = {
  overlays: [
    hostedOverlay<'orvex_open_image_editor', RetouchedNode>({
      opensOn: 'orvex_open_image_editor',
      request: ({ mode, nodeId, imageUrl }) =>
        mode && nodeId && !isCanvasReadonly()
          ? { nodeId, imageUrl, isBoard: mode === 'retouch-board' }
          : undefined,
      load: async () => (await import('./view/RetouchPanel')).RetouchPanel,
      closesWith: 'node',
      holdsCanvas: true,
    }),
  ],
  startCanvas: () => registerNodeParts({ toolbarActions: { retouch: { Menu } } }),
};
