import { Music } from 'lucide-react';
import { registerNodeParts } from '@/canvas/nodes/registry/nodeRegistry';
import { together } from '@/common/together';
import { latePart } from '@/kit/late/latePart';
import { orderBook } from '@/orders/services';
import { hostedOverlay } from '../frame/hostedOverlay';
import type { WorkbenchEntry } from '../frame/records';
import './events';
import { resumeSongs } from './jobs/resumeSongs';

const Card = latePart(async () => (await import('./handOn/card/MusicNodeCard')).MusicNodeCard);

export const musicEntry: WorkbenchEntry = {
  overlays: [
    hostedOverlay({
      opensOn: 'orvex_open_music_workbench',
      load: async () => (await import('./view/MusicWorkbench')).MusicWorkbench,
      // Songs aren't the project's: the node may go while one is written.
      closesWith: 'project',
      holdsCanvas: true,
    }),
  ],
  // Ordered songs are fetched before their links expire, wherever the user is in the studio.
  startPage() {
    orderBook.registerKinds({
      'music.preparation': async () => (await import('./jobs/musicJobRunner')).preparation,
      'music.song': async () => (await import('./jobs/musicJobRunner')).song,
      'music.stems': async () => (await import('./jobs/musicJobRunner')).stems,
    });
  },
  startCanvas() {
    return together(
      registerNodeParts({
        bodies: { music: Card },
        newNodes: { music: { label: '音乐工作台', icon: Music, feature: 'music.enabled' } },
      }),
      // Songs that were paid for go on without the workbench.
      resumeSongs(),
    );
  },
};
