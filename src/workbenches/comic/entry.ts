import { BookImage } from 'lucide-react';
import { registerNodeParts } from '@/canvas/nodes/registry/nodeRegistry';
import { latePart } from '@/kit/late/latePart';
import { orderBook } from '@/orders/services';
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
  // Results that were paid for reach their comic also while its workbench is closed.
  startPage() {
    for (const work of comicWorks) registerNodeWork(work);
    orderBook.registerKinds({
      picture: async () => (await import('@/generation/panels/drawPicture')).pictureOrder,
      'comic.voice': async () => (await import('./cast/voices/speakPage')).spokenPiece(),
    });
  },
  startCanvas: () =>
    registerNodeParts({
      bodies: { comic: Card },
      newNodes: { comic: { label: '一键漫画节点', icon: BookImage } },
    }),
};
