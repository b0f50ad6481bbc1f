import { openDocument } from '@/canvas/model/openDocument';
import { onCanvasInstalled } from '@/canvas/model/openHistory';
import { interruptedPromptReverse } from '@/canvas/model/promptReverse';
import type { CanvasNodeData } from '@/canvas/model/records';
import { contentNode } from '@/canvas/view/results/besideSource';
import { updateNodeData } from '@/projects/services';

interface LiveRun {
  /** The node whose medium is being reversed. */
  sourceId: string;
}

/** By the node that waits for the result. */
const runs = new Map<string, LiveRun>();

export const isBeingReversed = (sourceId: string): boolean =>
  [...runs.values()].some(run => run.sourceId === sourceId);

/** Until then. The same project that is loaded anew, or a copy of it, has nodes of the same ids. */
function untilCanvasChanges(nodeId: string, onChange: () => void, onOtherCanvas = () => {}): () => void {
  const stops = [
    openDocument.subscribeNode(nodeId, onChange),
    onCanvasInstalled(() => {
      stop();
      onOtherCanvas();
    }),
  ];
  function stop() {
    for (const end of stops) end();
  }
  return stop;
}

/** An undo brings a deleted node back as it was: waiting, though its run has ended. */
function interruptWhenBack(nodeId: string, last: CanvasNodeData): void {
  const stop = untilCanvasChanges(nodeId, () => {
    const node = contentNode(nodeId);
    if (!node) return;
    stop();
    if (node.data.status !== 'loading' || runs.has(nodeId)) return;
    const { promptReverse, promptReverseCheckpoint } = last;
    // What was paid since the step that the undo went back to.
    const kept = { promptReverse, promptReverseCheckpoint };
    const errorMessage = interruptedPromptReverse({ ...node.data, ...kept });
    // Whoever brings the node back is still busy with the document.
    queueMicrotask(() =>
      updateNodeData(nodeId, { ...kept, status: 'error', errorMessage, loadingLabel: undefined }),
    );
  });
}

export interface OpenedRun {
  signal: AbortSignal;
  /** Call it at the run's end, whatever that is. */
  close(): void;
}

/** Ends the run as soon as its node leaves the canvas: by deletion, undo, or because the project is closed. */
export function openRun(nodeId: string, sourceId: string): OpenedRun {
  const controller = new AbortController();
  let last = contentNode(nodeId)?.data;
  const stop = untilCanvasChanges(
    nodeId,
    () => {
      const data = contentNode(nodeId)?.data;
      if (data) {
        last = data;
        return;
      }
      leave();
      if (last) interruptWhenBack(nodeId, last);
    },
    leave,
  );
  function leave() {
    end();
    controller.abort();
  }
  function end() {
    stop();
    runs.delete(nodeId);
  }
  runs.set(nodeId, { sourceId });
  return {
    signal: controller.signal,
    close() {
      if (!controller.signal.aborted) end();
    },
  };
}
