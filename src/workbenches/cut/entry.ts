import { hostedOverlay } from '../frame/hostedOverlay';
import type { WorkbenchEntry } from '../frame/records';

export const cutEntry: WorkbenchEntry = {
  overlays: [
    hostedOverlay({
      opensOn: 'orvex_open_cut',
      load: async () => (await import('./CutWorkbench')).CutWorkbench,
      // The cut belongs to the project and not to one version of its canvas: an import or export in it goes on.
      closesWith: 'project',
      holdsCanvas: true,
    }),
  ],
};
