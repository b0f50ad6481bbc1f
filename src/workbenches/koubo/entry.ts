import { Mic } from 'lucide-react';
import { registerNodeParts } from '@/canvas/nodes/registry/nodeRegistry';
import { together } from '@/common/together';
import { latePart } from '@/kit/late/latePart';
import { orderBook } from '@/orders/services';
import { registerNodeWork } from '@/projects/nodeWork';
import { hostedOverlay } from '../frame/hostedOverlay';
import type { WorkbenchEntry } from '../frame/records';
import './events';
import { createKouboNodeData } from './model/nodeData';
import { followPortraits } from './portraitFiles';
import { listenForRequests } from './requests';
import { kouboWork } from './work';

const Card = latePart(async () => (await import('./card/KouboNodeCard')).KouboNodeCard);

export const kouboEntry: WorkbenchEntry = {
  overlays: [
    hostedOverlay({
      opensOn: 'orvex_open_koubo_workbench',
      load: async () => (await import('./workbench/KouboWorkbench')).KouboWorkbench,
      closesWith: 'node',
      holdsCanvas: true,
    }),
  ],
  // Orders reach their production wherever the user is in the studio.
  startPage() {
    registerNodeWork(kouboWork);
    orderBook.registerKinds({
      'koubo.film': async () => (await import('./stages/avatar/orders')).presenterFilm,
      'koubo.faces': async () => (await import('./stages/avatar/orders')).presenterFaces,
      'koubo.voice': async () => (await import('./stages/voiceStage')).spokenScript,
      'koubo.cover': async () => (await import('./stages/coverStage')).coverOrder,
    });
  },
  startCanvas() {
    return together(
      registerNodeParts({
        bodies: { koubo: Card },
        newNodes: {
          koubo: { label: '口播节点', icon: Mic, feature: 'koubo.enabled', createData: createKouboNodeData },
        },
      }),
      listenForRequests(),
      followPortraits(),
    );
  },
};
