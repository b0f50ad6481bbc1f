import { resolveFoldHosts } from '@/canvas/model/folds/foldHosts';
import { openDocument } from '@/canvas/model/openDocument';
import { isCanvasReadonly } from '@/canvas/model/readonlyState';
import { isContent } from '@/canvas/model/records';
import { registerNodeParts } from '@/canvas/nodes/registry/nodeRegistry';
import type { NodePanel } from '@/canvas/nodes/registry/records';
import { closeNodeTool, nodeToolOn, nodeToolStore, openNodeTool } from '@/canvas/nodes/tools/nodeTool';
import { viewNeighbours } from '@/canvas/view/neighbours';
import { together } from '@/common/together';
import { onWindowEvent } from '@/common/windowEvents';
import { latePart } from '@/kit/late/latePart';
import { hostedOverlay } from '../frame/hostedOverlay';
import type { WorkbenchEntry } from '../frame/records';

const ofFilm = <Film extends { nodeId: string; videoUrl: string }>(film: Film) =>
  isCanvasReadonly() || !film.nodeId || !film.videoUrl ? undefined : film;

/** In a deck, the film in front is the one that goes on: the deck may have been turned since the button was pressed. */
function followDeck() {
  const { tool } = nodeToolStore.getState();
  if (tool?.kind !== 'extendClip') return;
  const [deckId = tool.nodeId] = resolveFoldHosts([tool.nodeId], openDocument.nodes);
  const card = openDocument.node(viewNeighbours.resolveDeckFaceNode(deckId));
  if (card?.id === tool.nodeId) return;
  if (card && isContent(card) && card.data.video)
    openNodeTool({ ...tool, nodeId: card.id, subject: card.data.video });
  else closeNodeTool();
}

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
      if (!ofFilm(film)) return;
      openNodeTool({ nodeId, kind: 'extendClip', subject });
      followDeck();
    }),
    viewNeighbours.onDeckTurned(followDeck),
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
