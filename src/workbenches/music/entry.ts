import { hostedOverlay } from '../frame/hostedOverlay';
import type { WorkbenchEntry } from '../frame/records';
import './events';
import { resumeSongs } from './jobs/resumeSongs';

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
  // What was paid for goes on without the workbench.
  startCanvas: resumeSongs,
};
