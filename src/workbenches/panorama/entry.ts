/*
 * Connects panorama nodes to the canvas. Two overlays, the viewer and the generation panel, open
 * on window events, and each turns the event's detail into its request first. Starting the canvas
 * registers the card, the new-node entry and the retry, and begins listening for scene generation
 * and following its results. The card, the viewer and the panel are imported dynamically, so their
 * code loads separately from this module.
 */
import { Globe } from 'lucide-react';
import { panoramaRequest } from '@/canvas/model/hub/panoramaRequest';
import { createEmptyPanoramaNodeData } from '@/canvas/model/newNodeData';
import { openDocument } from '@/canvas/model/openDocument';
import { isCanvasReadonly } from '@/canvas/model/readonlyState';
import { registerNodeParts } from '@/canvas/nodes/registry/nodeRegistry';
import { connectCommandNeighbours } from '@/canvas/view/commands/neighbours';
import { together } from '@/common/together';
import { onWindowEvents } from '@/common/windowEvents';
import { latePart } from '@/kit/late/latePart';
import { hostedOverlay } from '../frame/hostedOverlay';
import type { WorkbenchEntry } from '../frame/records';
import './events';
import { followPanoramaResults } from './scene/followResults';
import { createPanoramaNodeData } from './scene/nodeData';
import { retryPanoramaScene, startPanoramaScene } from './scene/startScene';

/**
 * A static import of the card here would pull its code into this module and undo the late loading.
 */
const PanoramaNode = latePart(async () => (await import('./card/PanoramaNode')).PanoramaNode);

export const panoramaEntry: WorkbenchEntry = {
  overlays: [
    hostedOverlay({
      opensOn: 'orvex_open_panorama_viewer',
      // The detail may carry a source, as from a card with a picture, or only a node id, as from
      // an empty card.
      request: detail => panoramaRequest(detail, openDocument),
      load: async () => (await import('./viewer/PanoramaViewer')).PanoramaViewer,
      closesWith: 'node',
      holdsCanvas: true,
    }),
    hostedOverlay({
      opensOn: 'orvex_open_panorama_generation',
      // The card hides its generate buttons on a read-only canvas; this also covers the event when
      // it is sent from elsewhere.
      request: detail => (isCanvasReadonly() ? undefined : detail),
      load: async () => (await import('./card/PanoramaGeneratePanel')).PanoramaGeneratePanel,
      closesWith: 'node',
      holdsCanvas: true,
    }),
  ],
  startCanvas() {
    return together(
      registerNodeParts({
        bodies: { panorama: PanoramaNode },
        newNodes: {
          panorama: { label: '720 全景节点', icon: Globe, createData: createEmptyPanoramaNodeData },
        },
        retries: {
          panorama: {
            // Both are checked: another kind of node, or a panorama that has not failed, is not
            // offered this retry.
            appliesTo: ({ nodeKind, status }) => nodeKind === 'panorama' && status === 'error',
            retry: retryPanoramaScene,
          },
        },
      }),
      connectCommandNeighbours({ createPanoramaNodeData }),
      onWindowEvents({ orvex_generate_panorama_scene: startPanoramaScene }),
      followPanoramaResults(),
    );
  },
};
