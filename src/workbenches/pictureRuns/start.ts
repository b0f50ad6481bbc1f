import type { CanvasNodeData } from '@/canvas/model/records';
import { registerNodeParts } from '@/canvas/nodes/registry/nodeRegistry';
import { together } from '@/common/together';
import { onWindowEvents } from '@/common/windowEvents';
import type { ImageToolRequest } from '@/generation/commands/events';
import './events';
import { repeatImageToolRun, startImageToolRun } from './imageToolRun';
import { type ImageTool, imageTools, type ToolPicture } from './records';

const labels = Object.values(imageTools).map(({ label }) => label);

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
          // Also applies to runs whose record couldn't be stored: their prompt alone would mean nothing to a model.
          // A preset may have a tool's name. Its runs also have its id.
          appliesTo: ({ imageToolRun, viewMode, viewModeName }: CanvasNodeData) =>
            imageToolRun !== undefined || (!viewMode && labels.some(label => label === viewModeName)),
          retry: repeatImageToolRun,
          alsoRegenerates: true,
        },
      },
    }),
  );
}
