import { isCanvasReadonly } from '@/canvas/model/readonlyState';
import { registerNodeParts } from '@/canvas/nodes/registry/nodeRegistry';
import { hostedOverlay } from '../frame/hostedOverlay';
import type { WorkbenchEntry } from '../frame/records';

const ofFilm = <Film extends { nodeId: string; videoUrl: string }>(film: Film) =>
  isCanvasReadonly() || !film.nodeId || !film.videoUrl ? undefined : film;

export const videoEditorEntry: WorkbenchEntry = {
  overlays: [
    hostedOverlay({
      opensOn: 'orvex_open_frame_extractor',
      request: ofFilm,
      load: async () => (await import('./view/VideoEditor')).VideoEditor,
      closesWith: 'node',
      holdsCanvas: true,
    }),
    hostedOverlay({
      opensOn: 'orvex_open_frame_extractor_at',
      request: ofFilm,
      load: async () => (await import('./extractor/NodeFrameExtractor')).NodeFrameExtractor,
      closesWith: 'node',
      holdsCanvas: true,
    }),
  ],
  startCanvas: () => registerNodeParts({ toolbarActions: { videoEdit: {} } }),
};
