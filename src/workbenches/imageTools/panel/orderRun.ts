import { isCanvasReadonly } from '@/canvas/model/readonlyState';
import { closeNodeTool, nodeToolOn } from '@/canvas/nodes/tools/nodeTool';
import { offerWindowEvent } from '@/common/windowEvents';
import type { ImageToolRequest } from '@/generation/commands/events';

type ToolEvent = 'orvex_relight_request' | 'orvex_multi_angle_request' | 'orvex_emotion_request';

/**
 * Orders a run with the panel's settings, and closes the panel. Answers false when nothing was ordered, which the user
 * is told.
 */
export function orderRun(event: ToolEvent, request: ImageToolRequest): boolean {
  if (isCanvasReadonly() || !offerWindowEvent(event, request)) return false;
  // Another tool may have been opened in the meantime.
  if (nodeToolOn(request.nodeId, 'imageTool')) closeNodeTool();
  return true;
}
