import { isCanvasReadonly } from '@/canvas/model/readonlyState';
import { hostedOverlay } from '../frame/hostedOverlay';
import type { WorkbenchEntry } from '../frame/records';
import './events';

export const directorDeskEntry: WorkbenchEntry = {
  overlays: [
    hostedOverlay({
      opensOn: 'orvex_open_director_desk',
      request: detail => (isCanvasReadonly() ? undefined : detail),
      load: async () => (await import('./panels/DirectorDeskWorkbench')).DirectorDeskWorkbench,
      closesWith: 'node',
      holdsCanvas: true,
    }),
  ],
};
