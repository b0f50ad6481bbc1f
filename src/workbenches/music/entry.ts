import type { WorkbenchEntry } from '../frame/records';
import './events';

export const musicEntry: WorkbenchEntry = {};
