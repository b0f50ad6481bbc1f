import type { WorkbenchEntry } from '../frame/records';
import './events';
import { resumeSongs } from './jobs/resumeSongs';

export const musicEntry: WorkbenchEntry = {
  // What was paid for goes on without the workbench.
  startCanvas: resumeSongs,
};
