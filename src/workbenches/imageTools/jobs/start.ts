import type { CanvasNodeData } from '@/canvas/model/records';
import { registerNodeParts } from '@/canvas/nodes/registry/nodeRegistry';
import { contentNode } from '@/canvas/view/results/besideSource';
import { onWindowEvents } from '@/common/windowEvents';
import type { ImageToolRequest } from '@/generation/commands/events';
import { readElementEditState, stampOf } from '../../elementEdit/items';
import './events';
import { insertDraft, insertImage } from './insertResult';
import { type ImageTool, imageTools, type ToolPicture } from './records';
import { repeatImageToolRun, startImageToolRun } from './startRun';

const labels = Object.values(imageTools).map(({ label }) => label);

interface AnyRequest extends Omit<ImageToolRequest, 'extraImages'> {
  extraImages?: ToolPicture[];
  inputImage?: ToolPicture;
  carriesOut?: string[];
}

function start<Request extends AnyRequest>(tool: ImageTool, request: Request) {
  const { nodeId: sourceNodeId, inputImage: image, ...order } = request;
  return order.prompt.trim() ? startImageToolRun({ ...order, tool, sourceNodeId, image }) : undefined;
}

/**
 * Runs what the image tools ask for, from their panels or from the agent. `offerWindowEvent` answers whether a run has
 * started. Answers how to stop listening.
 */
export function startImageToolJobs(): () => void {
  const stops = [
    onWindowEvents({
      orvex_relight_request: request => start('relight', request) !== undefined,
      orvex_multi_angle_request: request => start('multiAngle', request) !== undefined,
      orvex_emotion_request: request => start('emotion', request) !== undefined,
      orvex_retouch_request: request => start('retouch', request) !== undefined,
      orvex_element_edit_request({ elementEditItemIds = [], ...request }) {
        const { items } = readElementEditState(contentNode(request.nodeId)?.data ?? {});
        const carriesOut = items.filter(({ id }) => elementEditItemIds.includes(id)).map(stampOf);
        return start('elementEdit', { ...request, carriesOut }) !== undefined;
      },
      orvex_retouch_insert_draft: insertDraft,
      orvex_retouch_insert_image: insertImage,
    }),
    registerNodeParts({
      retries: {
        imageTool: {
          // Its words alone mean nothing to a model, also where the rest couldn't be stored.
          appliesTo: ({ imageToolRun, viewModeName }: CanvasNodeData) =>
            imageToolRun !== undefined || labels.some(label => label === viewModeName),
          retry: repeatImageToolRun,
          alsoRegenerates: true,
        },
      },
    }),
  ];
  return () => {
    for (const stop of stops) stop();
  };
}
