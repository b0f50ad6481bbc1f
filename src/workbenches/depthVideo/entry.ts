/*
 * Registers the depth video's work through `startPage`, and its node body and toolbar action
 * through `startCanvas`. The body's module is imported dynamically, so this entry doesn't pull it
 * in at once.
 */
import { registerNodeParts } from '@/canvas/nodes/registry/nodeRegistry';
import { latePart } from '@/kit/late/latePart';
import { registerNodeWork } from '@/projects/nodeWork';
import type { WorkbenchEntry } from '../frame/records';
import { depthVideoWork, openDepthVideo } from './depthVideoJobs';

const Body = latePart(async () => (await import('./view/DepthVideoNodeBody')).DepthVideoNodeBody);

export const depthVideoEntry: WorkbenchEntry = {
  startPage: () => void registerNodeWork(depthVideoWork),
  startCanvas: () =>
    registerNodeParts({
      bodies: { depthVideo: Body },
      toolbarActions: { depthVideo: { run: ({ id }) => openDepthVideo(id) } },
    }),
};
