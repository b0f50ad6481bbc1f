import { isCanvasReadonly } from '@/canvas/model/readonlyState';
import { registerNodeParts } from '@/canvas/nodes/registry/nodeRegistry';
import type { NodePanel } from '@/canvas/nodes/registry/records';
import { nodeToolOn, nodeToolStore, openNodeTool } from '@/canvas/nodes/tools/nodeTool';
import { viewNeighbours } from '@/canvas/view/neighbours';
import { together } from '@/common/together';
import { onWindowEvent } from '@/common/windowEvents';
import { latePart } from '@/kit/late/latePart';
import { hostedOverlay } from '../frame/hostedOverlay';
import type { WorkbenchEntry } from '../frame/records';

const ofFilm = <Film extends { nodeId: string; videoUrl: string }>(film: Film) =>
  isCanvasReadonly() || !film.nodeId || !film.videoUrl ? undefined : film;

const ClipPanel = latePart(async () => (await import('./extend/ExtendClipPanel')).ExtendClipPanel);

/** The card of a deck is cut under its deck. */
const extendClip: NodePanel = {
  Panel: ClipPanel,
  isOpen: ({ id }) => nodeToolOn(viewNeighbours.resolveDeckFaceNode(id), 'extendClip') !== undefined,
  subscribe: listener => nodeToolStore.subscribe(listener),
};

function startCanvas(): () => void {
  return together(
    registerNodeParts({ panels: { extendClip }, toolbarActions: { extend: {}, videoEdit: {} } }),
    onWindowEvent('orvex_open_video_extend_picker', film => {
      const { nodeId, videoUrl: subject } = film;
      if (ofFilm(film)) openNodeTool({ nodeId, kind: 'extendClip', subject });
    }),
  );
}

export const filmToolsEntry: WorkbenchEntry = {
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
  startCanvas,
};
