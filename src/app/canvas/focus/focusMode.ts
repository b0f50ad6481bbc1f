import { create } from 'zustand';
import { centreOf } from '@/canvas/model/boxes';
import { nodeAbsoluteBox } from '@/canvas/model/geometry';
import { hasNodeMedia, shownImageOf } from '@/canvas/model/nodeContent';
import { openDocument } from '@/canvas/model/openDocument';
import { isContent } from '@/canvas/model/records';
import { canvasViewport } from '@/canvas/view/flow/viewport/canvasViewport';
import { focusEditorStore, resetFocusEditor } from '@/canvas/view/modes/focusEditor';
import { exitReferencePick } from '@/canvas/view/modes/referencePick';
import { listen } from '@/common/listen';
import { together } from '@/common/together';
import { onWindowEvents, sendWindowEvent } from '@/common/windowEvents';
import type { FocusEditorRequest } from '@/console/events';
import { connectConsoleNeighbours } from '@/console/neighbours';
import { isComposingKey } from '@/kit/keys';

export type FocusReferenceImage = FocusEditorRequest['allReferenceImages'][number];

/** The references of the card that has asked for the mode, between which the user can switch. */
export const useFocusReferences = create<{ images: FocusReferenceImage[]; currentIndex: number }>(() => ({
  images: [],
  currentIndex: 0,
}));

// Before the console first draws. Both modes want the user's next press on the canvas.
connectConsoleNeighbours({ prepareFocusEditor: exitReferencePick });

function centreOn(nodeId: string) {
  const node = openDocument.node(nodeId);
  if (node) canvasViewport.centreOn(centreOf(nodeAbsoluteBox(node, openDocument.nodes)));
}

/** The picture that a card takes a region of; the console takes one of any picture. */
function sourceOf({
  target,
  sourceNodeId,
  sourceImageUrl,
  sourceName = '',
}: FocusEditorRequest): FocusReferenceImage | undefined {
  if (target !== 'workbench') return undefined;
  if (sourceNodeId) return { nodeId: sourceNodeId, imageUrl: sourceImageUrl, displayName: sourceName };
  const { id, data } =
    openDocument.nodes
      .filter(isContent)
      .find(node => node.selected && !node.data.audio && hasNodeMedia(node.data)) ?? {};
  return id && data
    ? { nodeId: id, imageUrl: shownImageOf(data) ?? '', displayName: data.name || data.fileName || '' }
    : undefined;
}

function referencesOf(source: FocusReferenceImage, given: FocusReferenceImage[]): FocusReferenceImage[] {
  if (given.length === 0) return source.imageUrl ? [source] : [];
  return given.map(({ nodeId, imageUrl, displayName }) => ({
    nodeId: nodeId || source.nodeId,
    imageUrl: imageUrl || source.imageUrl,
    displayName: displayName || source.displayName,
  }));
}

function open(request: FocusEditorRequest) {
  const source = sourceOf(request);
  useFocusReferences.setState({
    images: source ? referencesOf(source, request.allReferenceImages) : [],
    currentIndex: source ? request.currentIndex : 0,
  });
  focusEditorStore.setState({
    active: true,
    target: request.target,
    workbenchNodeId: request.workbenchNodeId ?? null,
    focusedNodeId: source?.nodeId ?? null,
    sourceName: source?.displayName || null,
  });
  if (source) centreOn(source.nodeId);
}

export function switchImage({ index }: { index: number }) {
  const image = useFocusReferences.getState().images[index];
  if (!image) return;
  useFocusReferences.setState({ currentIndex: index });
  focusEditorStore.setState({ focusedNodeId: image.nodeId, sourceName: image.displayName || null });
  centreOn(image.nodeId);
}

function close() {
  useFocusReferences.setState(useFocusReferences.getInitialState());
  resetFocusEditor();
}

function closeOnEscape(event: KeyboardEvent) {
  if (event.key !== 'Escape' || isComposingKey(event) || !focusEditorStore.getState().active) return;
  event.stopImmediatePropagation();
  sendWindowEvent('orvex_close_focus_editor');
}

/** Switches focus mode on and off on request. Answers how to stop, which ends the mode too. */
export function startFocusMode(): () => void {
  return together(
    onWindowEvents({ orvex_open_focus_editor: open, orvex_close_focus_editor: close }),
    listen(window, 'keydown', closeOnEscape, { capture: true }),
    close,
  );
}
