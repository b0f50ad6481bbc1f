/*
 * Connects the desk to the canvas: a window event opens its overlay, and startCanvas registers the
 * card and the creation data for its node type.
 */
import { Box } from 'lucide-react';
import { isCanvasReadonly } from '@/canvas/model/readonlyState';
import { registerNodeParts } from '@/canvas/nodes/registry/nodeRegistry';
import { latePart } from '@/kit/late/latePart';
import { hostedOverlay } from '../frame/hostedOverlay';
import type { WorkbenchEntry } from '../frame/records';
import './events';
import { createDirector3dNodeData } from './newNode';

/**
 * The import sits inside the callback, so the card's module isn't loaded along with this entry.
 */
const Card = latePart(async () => (await import('./card/DirectorDeskNodeCard')).DirectorDeskNodeCard);

export const directorDeskEntry: WorkbenchEntry = {
  overlays: [
    hostedOverlay({
      opensOn: 'orvex_open_director_desk',
      // On a read-only canvas the event's detail is withheld.
      request: detail => (isCanvasReadonly() ? undefined : detail),
      load: async () => (await import('./panels/DirectorDeskWorkbench')).DirectorDeskWorkbench,
      closesWith: 'node',
      holdsCanvas: true,
    }),
  ],
  startCanvas: () =>
    registerNodeParts({
      bodies: { director3d: Card },
      newNodes: { director3d: { label: '3D 导演台节点', icon: Box, createData: createDirector3dNodeData } },
    }),
};
