import { isCanvasReadonly } from '@/canvas/model/readonlyState';
import { registerNodeParts } from '@/canvas/nodes/registry/nodeRegistry';
import type { ToolbarMenuProps } from '@/canvas/nodes/registry/records';
import { together } from '@/common/together';
import { latePart } from '@/kit/late/latePart';
import { hostedOverlay } from '../frame/hostedOverlay';
import type { WorkbenchEntry } from '../frame/records';
import { separationRetry } from './tasks/separation';
import { startMediaTasks } from './tasks/start';

const Menu = latePart<ToolbarMenuProps>(async () => (await import('./menu/VideoToolsMenu')).VideoToolsMenu);

export const mediaTasksEntry: WorkbenchEntry = {
  overlays: [
    hostedOverlay({
      opensOn: 'video-transcode-open',
      request: detail => (isCanvasReadonly() || !detail.nodeId || !detail.videoUrl ? undefined : detail),
      load: async () => (await import('./transcode/VideoTranscodeModal')).VideoTranscodeModal,
      closesWith: 'node',
      holdsCanvas: true,
    }),
  ],
  startCanvas() {
    return together(
      startMediaTasks(),
      registerNodeParts({
        toolbarActions: { extractAudio: {}, transcode: {}, videoTools: { Menu } },
        retries: { separation: separationRetry },
      }),
    );
  },
};
