/*
 * Connects the reversal of pictures and videos into prompts with the page and the canvas, while
 * its heavier code is imported on demand. A request comes from a window event or from a retry on a
 * result node, is refused on a read-only canvas, and ends in start, which loads the code and
 * begins the run. A failed readaptation takes another path, through regenerateAgain. startPage
 * registers what doesn't depend on an open canvas, and startCanvas hands back one function for all
 * that it connected.
 */
import { asStarted } from '@/canvas/model/commands/unasked';
import { openDocument } from '@/canvas/model/openDocument';
import { isCanvasReadonly } from '@/canvas/model/readonlyState';
import type { CanvasNodeData } from '@/canvas/model/records';
import { registerNodeParts } from '@/canvas/nodes/registry/nodeRegistry';
import { editedTextStore } from '@/canvas/nodes/text/editedText';
import { connectCommandNeighbours } from '@/canvas/view/commands/neighbours';
import { together } from '@/common/together';
import { onWindowEvents } from '@/common/windowEvents';
import { connectAgentNeighbours } from '@/generation/commands/neighbours';
import { toast } from '@/kit/dialogs/toast';
import { latePart } from '@/kit/late/latePart';
import { orderBook } from '@/orders/services';
import { registerNodeWork } from '@/projects/nodeWork';
import type { WorkbenchEntry } from '../frame/records';
import { readReversedVideo, sendReverseResultToVideo } from './canvas/result/handOver';
import { findResumableReverseNode, resolveRerunRequest } from './canvas/runs/rerun';
import { isReverseResult, reverseWork } from './canvas/runs/reverseWork';
import { validateReverseRequest } from './config/options';
import type { PromptReverseRequest } from './records';

const Menu = latePart(
  async () => (await import('./canvas/panel/PromptReverseOptionsPanel')).PromptReverseOptionsPanel,
);
const Bar = latePart(
  async () => (await import('./canvas/result/PromptReverseResultActions')).PromptReverseResultActions,
);

/** The code for the analysis is loaded when it is first needed. */
const startLate = (begin: () => Promise<void>) =>
  void begin().catch(() => toast.error('提示词反推未能启动，请重试'));
function start(request: PromptReverseRequest) {
  // Called before the import is awaited, so that it belongs to the moment of the request and not
  // to the later one when the code has loaded.
  const add = asStarted();
  startLate(async () => {
    const { startPromptReverse } = await import('./canvas/runs/startReverse');
    return add(() => startPromptReverse(request));
  });
}

/**
 * True means only that the request was accepted: the run goes on by itself, and a failure to start
 * shows up as a toast. An invalid request or a read-only canvas gives false.
 */
function startAsked(detail: unknown): boolean {
  const request = validateReverseRequest(detail);
  if (!request || isCanvasReadonly()) return false;
  // A video goes on from the node named in the request, or else from one found on the canvas. For
  // a picture no search is made.
  const resumeNodeId =
    request.mediaKind === 'video'
      ? (request.resumeNodeId ?? findResumableReverseNode(openDocument.nodes, request.nodeId))
      : undefined;
  start({ ...request, ...(resumeNodeId && { resumeNodeId }) });
  return true;
}

/**
 * The request is rebuilt from the result and the nodes on the canvas, so it fails once the source
 * node is gone. It goes straight to start, without the search for a node to resume in startAsked.
 */
function runAgain(resultId: string): void {
  if (isCanvasReadonly()) return;
  const request = resolveRerunRequest(resultId, openDocument.nodes);
  if (request) start(request);
  else toast.error('找不到反推的源节点，请回到图片或视频节点上重新点「反推」');
}

function regenerateAgain(resultId: string): void {
  if (isCanvasReadonly()) return;
  startLate(async () => (await import('./canvas/runs/regenerate')).retryRegenerate(resultId));
}

/**
 * Such a node is retried by regenerating from the existing result, where runAgain would analyse
 * the source anew.
 */
const isFailedReadapt = ({ promptReverseReadaptOf, status }: CanvasNodeData) =>
  Boolean(promptReverseReadaptOf) && status === 'error';

function startCanvas(): () => void {
  return together(
    onWindowEvents({ 'prompt-reverse-start': startAsked }),
    connectAgentNeighbours({ findResumableReverseNode }),
    connectCommandNeighbours({ promptReverse: { readVideo: readReversedVideo, sendReverseResultToVideo } }),
    registerNodeParts({
      toolbarActions: { promptReverse: { Menu } },
      toolbars: {
        promptReverse: {
          Bar,
          // The bar shows for a finished result that has its text, and hides while that same
          // node's text is being edited. The editing state lies outside the node's data, which is
          // why the store's subscribe is passed along.
          isOpen: ({ id, data }) =>
            isReverseResult(data) &&
            data.status === 'success' &&
            typeof data.promptReverse === 'string' &&
            editedTextStore.getState() !== id,
          subscribe: editedTextStore.subscribe,
        },
      },
      retries: {
        promptReverseReadapt: {
          appliesTo: isFailedReadapt,
          retry: regenerateAgain,
          alsoRegenerates: true,
          asksItself: true,
        },
        promptReverse: {
          appliesTo: isReverseResult,
          retry: runAgain,
          alsoRegenerates: true,
          asksItself: true,
        },
      },
    }),
  );
}

export const promptReverseEntry: WorkbenchEntry = {
  startPage() {
    registerNodeWork(reverseWork);
    // Given as a loader, so registering the kind doesn't yet import the code that answers the
    // orders.
    orderBook.registerKinds({
      'promptReverse.answer': async () => (await import('./asking/orderAnswer')).answerOrder,
    });
  },
  startCanvas,
};
