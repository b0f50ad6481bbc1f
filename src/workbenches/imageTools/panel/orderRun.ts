import { isCanvasReadonly } from '@/canvas/model/readonlyState';
import { closeNodeTool, nodeToolOn } from '@/canvas/nodes/tools/nodeTool';
import { offerWindowEvent } from '@/common/windowEvents';
import type { ImageToolRequest } from '@/generation/commands/events';
import { dropDoubleClick } from '@/kit/dropDoubleClick';

type ToolEvent = 'orvex_relight_request' | 'orvex_multi_angle_request' | 'orvex_emotion_request';

/** Orders what a panel is set to, and closes it. False when nothing was ordered: the user has read why. */
export function orderRun(event: ToolEvent, request: ImageToolRequest): boolean {
  if (isCanvasReadonly() || !offerWindowEvent(event, request)) return false;
  // Another tool may have taken its place meanwhile.
  if (nodeToolOn(request.nodeId, 'imageTool')) closeNodeTool();
  // The console comes back in the panel's place.
  dropDoubleClick();
  return true;
}
