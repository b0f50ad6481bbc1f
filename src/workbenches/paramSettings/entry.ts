import { hostedOverlay } from '../frame/hostedOverlay';
import type { WorkbenchEntry } from '../frame/records';

export const paramSettingsEntry: WorkbenchEntry = {
  overlays: [
    hostedOverlay({
      opensOn: 'orvex_open_param_settings',
      request: () => ({}),
      load: async () => (await import('./ConsoleParamSettings')).ConsoleParamSettings,
      closesWith: 'project',
      holdsCanvas: true,
    }),
  ],
};
