import { registerNodeParts } from '@/canvas/nodes/registry/nodeRegistry';
import { together } from '@/common/together';
import { onWindowEvents } from '@/common/windowEvents';
import type { ImageToolRequest } from '@/generation/commands/events';
import './events';
import { repeatImageToolRun, startImageToolRun } from './imageToolRun';
import { type ImageTool, isMadeByImageTool, type ToolPicture } from './records';

interface AnyRequest extends Omit<ImageToolRequest, 'extraImages'> {
  extraImages?: ToolPicture[];
  inputImage?: ToolPicture;
  carriesOut?: string[];
}

/** Starts a tool's run, and answers whether it has started. */
export function startPictureRun<Request extends AnyRequest>(tool: ImageTool, request: Request): boolean {
  const { nodeId: sourceNodeId, inputImage: image, ...order } = request;
  return order.prompt.trim() !== '' && startImageToolRun({ ...order, tool, sourceNodeId, image });
}

/**
 * Runs the requests of the image tools' panels and of the agent. `offerWindowEvent` answers whether a run has started.
 * Answers how to stop listening.
 */
export function startPictureRuns(): () => void {
  return together(
    onWindowEvents({
      orvex_relight_request: request => startPictureRun('relight', request),
      orvex_multi_angle_request: request => startPictureRun('multiAngle', request),
      orvex_emotion_request: request => startPictureRun('emotion', request),
    }),
    registerNodeParts({
      retries: {
        imageTool: {
          appliesTo: isMadeByImageTool,
          retry: repeatImageToolRun,
          alsoRegenerates: true,
        },
      },
    }),
  );
}
