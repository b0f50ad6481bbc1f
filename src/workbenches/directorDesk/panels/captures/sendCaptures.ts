import { isCanvasReadonly } from '@/canvas/model/readonlyState';
import { addCaptures } from '@/canvas/view/results/captures';
import { toast } from '@/kit/dialogs/toast';
import type { DirectorCapture } from '../../records';
import { activeDirectorNode } from '../../store/deskNode';

export interface CaptureToSend {
  dataUrl: string;
  fileName?: string;
}

/**
 * Hands pictures to the canvas, which lays them out beside the desk's node, and says `sent` once they are
 * there. False when there was nothing to send, or no way.
 */
export function sendCapturesToCanvas(items: readonly CaptureToSend[], sent: string): boolean {
  const sourceNodeId = activeDirectorNode()?.nodeId;
  const kept = items.filter(({ dataUrl }) => dataUrl);
  if (!sourceNodeId || kept.length === 0) return false;
  if (isCanvasReadonly()) {
    toast.warning('项目此处为只读，截图没有发送');
    return false;
  }
  const captures = kept.map(({ dataUrl, fileName }, index) => ({
    imageUrl: dataUrl,
    title: fileName || `导演台截图 ${index + 1}`,
  }));
  void addCaptures({ sourceNodeId, captures }).then(isThere => isThere && toast.success(sent));
  return true;
}

export const captureFile = ({ dataUrl, name }: DirectorCapture): CaptureToSend => ({
  dataUrl,
  fileName: `${name}.jpg`,
});
