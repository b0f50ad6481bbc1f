import type { CanvasNodeData } from '@/canvas/model/records';
import { registerNodeParts } from '@/canvas/nodes/registry/nodeRegistry';
import { onWindowEvents } from '@/common/windowEvents';
import type { ImageToolRequest } from '@/generation/commands/events';
import { currentProject } from '@/projects/open/openProject';
import { removeAppliedItems } from './appliedItems';
import './events';
import { insertDraft, insertImage } from './insertResult';
import type { ImageTool, ToolPicture } from './records';
import { repeatImageToolRun, startImageToolRun } from './startRun';

interface AnyRequest extends Omit<ImageToolRequest, 'extraImages'> {
  extraImages?: ToolPicture[];
  inputImage?: ToolPicture;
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
        const projectId = currentProject()?.id;
        const run = start('elementEdit', request);
        void run?.finished.then(hasSucceeded => {
          if (hasSucceeded && elementEditItemIds.length > 0)
            removeAppliedItems(request.nodeId, projectId, elementEditItemIds);
        });
        return run !== undefined;
      },
      orvex_retouch_insert_draft: insertDraft,
      orvex_retouch_insert_image: insertImage,
    }),
    registerNodeParts({
      retries: {
        imageTool: {
          appliesTo: (data: CanvasNodeData) => data.imageToolRun !== undefined,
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
