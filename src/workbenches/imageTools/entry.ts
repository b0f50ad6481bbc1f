import type { WorkbenchEntry } from '../frame/records';
import { startImageToolJobs } from './jobs/start';

export const imageToolsEntry: WorkbenchEntry = { startCanvas: startImageToolJobs };
