import { registerNodeParts } from '@/canvas/nodes/registry/nodeRegistry';
import { latePart } from '@/kit/late/latePart';
import { registerNodeWork } from '@/projects/nodeWork';
import { hostedOverlay } from '../frame/hostedOverlay';
import type { WorkbenchEntry } from '../frame/records';
import './events';
import { comicWorks } from './works';

const Card = latePart(async () => (await import('./card/ComicNodeCard')).ComicNodeCard);

export const comicEntry: WorkbenchEntry = {
  overlays: [
    hostedOverlay({
      opensOn: 'orvex_open_comic_workbench',
      load: async () => (await import('./editor/ComicWorkbench')).ComicWorkbench,
      closesWith: 'node',
      holdsCanvas: true,
    }),
  ],
  // What was paid reaches its comic wherever the studio is.
  startPage() {
    for (const work of comicWorks) registerNodeWork(work);
  },
  startCanvas: () => registerNodeParts({ bodies: { comic: Card } }),
};
