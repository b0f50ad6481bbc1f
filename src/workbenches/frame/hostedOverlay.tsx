import { type ComponentType, Suspense } from 'react';
import { createStore, useStore } from 'zustand';
import { openDocument } from '@/canvas/model/openDocument';
import { isEqual } from '@/canvas/model/plainValues';
import { isRecord } from '@/common/isRecord';
import { together } from '@/common/together';
import { onWindowEvent, type WindowEventName, type WindowEvents } from '@/common/windowEvents';
import { LateDialogFailure } from '@/kit/late/LateFailure';
import { latePart } from '@/kit/late/latePart';
import { useModalPresence } from '@/kit/overlays/overlayStack';
import type { HostedOverlay, OpenedOverlay, OverlayProps } from './records';
import './events';

interface OverlayDescription<Name extends WindowEventName, Request> {
  /** The event, or events, that open the overlay. */
  opensOn: Name | readonly Name[];
  /**
   * Makes the component's request from the event's detail; by default that detail itself. Answering undefined refuses
   * the event.
   */
  request?(detail: WindowEvents[Name]): Request | undefined;
  load(): Promise<ComponentType<OverlayProps<NoInfer<Request>>>>;
  /**
   * "node": the overlay closes when the node in `request.nodeId` is removed, also because another project opens.
   * "project": only when another project opens.
   */
  closesWith: 'node' | 'project';
  /**
   * Whether the canvas ignores keys, drops and pastes while the overlay is open. This begins before its module has
   * loaded.
   */
  holdsCanvas?: boolean;
  /** Shown while the overlay's module loads. */
  Loading?: ComponentType<OverlayProps<NoInfer<Request>>>;
}

/** The node that the request is about, if that is on the canvas. */
function requestedNode(request: unknown): string | undefined {
  const nodeId = isRecord(request) ? request.nodeId : undefined;
  return typeof nodeId === 'string' && openDocument.node(nodeId) ? nodeId : undefined;
}

/**
 * Describes an editor, tool or dialog above the canvas. It is opened by an event, and its module loads on first use.
 */
export function hostedOverlay<Name extends WindowEventName, Request = WindowEvents[Name]>({
  opensOn,
  request: requestOf = detail => detail as Request,
  load,
  closesWith,
  holdsCanvas = false,
  Loading,
}: OverlayDescription<Name, Request>): HostedOverlay {
  const state = createStore<OpenedOverlay | null>(() => null);
  const Loaded = latePart(load, LateDialogFailure);
  const onClose = () => state.setState(null, true);
  let turn = 0;

  function open(detail: WindowEvents[Name]): boolean {
    const request = requestOf(detail);
    // Only undefined refuses: an event without a detail has null.
    if (request === undefined) return false;
    const opened = state.getState();
    if (opened && isEqual(opened.request, request)) return true;
    const own = ++turn;
    /** Closes only this instance: its work may end when another one is open already. */
    const closeOwn = () => {
      if (state.getState()?.turn === own) onClose();
    };
    const nodeId = closesWith === 'node' ? requestedNode(request) : undefined;
    state.setState({ request, turn, onClose: closeOwn, ...(nodeId && { nodeId }) }, true);
    return true;
  }

  function closeWithCanvas({ isSameProject }: WindowEvents['orvex_canvas_replaced']) {
    // If the same project was loaded anew, its nodes may still exist.
    if (!isSameProject) onClose();
    else closeWithNode();
  }

  function closeWithNode() {
    const nodeId = state.getState()?.nodeId;
    if (nodeId && !openDocument.node(nodeId)) onClose();
  }

  return {
    load: Loaded.load,
    listen() {
      return together(
        ...[opensOn].flat().map(name => onWindowEvent(name as Name, open)),
        onWindowEvent('orvex_canvas_replaced', closeWithCanvas),
        openDocument.subscribe('nodes', closeWithNode),
        onClose,
      );
    },
    holdsCanvas,
    state,
    render(opened) {
      const given = { request: opened.request as Request, onClose: opened.onClose };
      return (
        <Suspense key={opened.turn} fallback={Loading && <Loading {...given} />}>
          <Loaded {...given} />
        </Suspense>
      );
    },
  };
}

export function OverlayHost({ overlay }: { overlay: HostedOverlay }) {
  const opened = useStore(overlay.state);
  useModalPresence(overlay.holdsCanvas && opened !== null);
  return opened && overlay.render(opened);
}
