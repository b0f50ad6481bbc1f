import type { CanvasNodeData } from '@/canvas/model/records';
import { registerNodeParts } from '@/canvas/nodes/registry/nodeRegistry';
import { onWindowEvents } from '@/common/windowEvents';
import type { ImageToolRequest } from '@/generation/commands/events';
import { currentProject } from '@/projects/open/openProject';
import { removeAppliedItems } from './appliedItems';
import type { ToolPicture } from './records';
import './events';
import { insertDraft, insertImage } from './insertResult';
import type { ImageTool } from './records';
import { repeatImageToolRun, startImageToolRun } from './startRun';

interface AnyRequest extends Omit<ImageToolRequest, 'extraImages'> {
  extraImages?: ToolPicture[];
  inputImage?: ToolPicture;
}

function start<Request extends AnyRequest>(tool: ImageTool, request: Request) {
  const { nodeId: sourceNodeId, inputImage: image, ...order } = request;
  return order.prompt.trim() ? startImageToolRun({ ...order, tool, sourceNodeId, image }) : undefined;
}

/** Runs what the image tools ask for, from their panels or from the agent. Answers how to stop listening. */
export function startImageToolJobs(): () => void {
  const stops = [
    onWindowEvents({
      orvex_relight_request: request => void start('relight', request),
      orvex_multi_angle_request: request => void start('multiAngle', request),
      orvex_emotion_request: request => void start('emotion', request),
      orvex_retouch_request: request => void start('retouch', request),
      async orvex_element_edit_request({ elementEditItemIds = [], ...request }) {
        const projectId = currentProject()?.id;
        const hasSucceeded = await start('elementEdit', request)?.finished;
        if (hasSucceeded && elementEditItemIds.length > 0)
          removeAppliedItems(request.nodeId, projectId, elementEditItemIds);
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
