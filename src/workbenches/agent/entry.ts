import { hostedOverlay } from '../frame/hostedOverlay';
import type { WorkbenchEntry } from '../frame/records';
import './events';

export const agentEntry: WorkbenchEntry = {
  overlays: [
    hostedOverlay({
      opensOn: 'orvex_open_qel_workspace',
      // Always the same: once it is there, the event only brings it back into view.
      request: () => null,
      load: async () => (await import('./view/QelWorkspaceView')).QelWorkspaceView,
      closesWith: 'project',
    }),
  ],
};
