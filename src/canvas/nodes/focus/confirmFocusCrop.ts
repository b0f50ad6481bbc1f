import { connectEdge, disconnectEdge } from '@/canvas/model/commands/edges';
import type { FocusCrop } from '@/canvas/model/records';
import { focusEditorStore } from '@/canvas/view/modes/focusEditor';
import { blobToDataUrl } from '@/common/blobToDataUrl';
import { createLog } from '@/common/log';
import { sendWindowEvent } from '@/common/windowEvents';
import { toast } from '@/kit/dialogs/toast';
import { persistLibraryMedia } from '@/storage/assets/persistMedia';
import type { ImagePlanInfo, PixelRect } from '@/storage/media/output/imagePlan';
import { renderImagePlan } from '@/storage/media/output/renderImagePlan';
import type { NodeView } from '../registry/records';
import { sourceRectOf } from './focusBox';
import { consoleCropTarget, getFocusCrops, setFocusCrops } from './focusCropPool';

const log = createLog('canvas');

type CroppedNode = Pick<NodeView, 'id' | 'data' | 'size'>;

async function crop({ size }: CroppedNode, imageUrl: string, box: PixelRect): Promise<string> {
  function plan(picture: ImagePlanInfo) {
    const rect = sourceRectOf(box, size, picture);
    const pieces = [{ source: 0, rect, dest: { ...rect, x: 0, y: 0 } }];
    return { width: rect.w, height: rect.h, pieces, type: 'image/jpeg', quality: 0.9, background: 'white' };
  }
  const cropped = await blobToDataUrl(await renderImagePlan(imageUrl, { plan }));
  // Stored as a file, the crop keeps its address, so that a repeated run is known to be the same.
  return persistLibraryMedia(cropped, 'image').catch(() => cropped);
}

/** A node's card has one crop, and is wired to the node that it comes from. */
function handToWorkbench(targetNodeId: string, made: FocusCrop, sourceNodeId: string) {
  for (const { sourceNodeId: former } of getFocusCrops(targetNodeId)) {
    if (former && former !== sourceNodeId) disconnectEdge(former, targetNodeId);
  }
  setFocusCrops(targetNodeId, [made]);
  if (sourceNodeId !== targetNodeId) connectEdge(sourceNodeId, targetNodeId);
}

/** Cuts the box out of the node's original, hands it to whoever asked for it, and ends focus mode. */
export async function confirmFocusCrop(
  node: CroppedNode,
  sourceImageUrl: string,
  box: PixelRect,
): Promise<void> {
  const imageUrl = await crop(node, sourceImageUrl, box).catch(error =>
    log.error('聚焦区域裁剪失败:', error),
  );
  const { active, target, workbenchNodeId } = focusEditorStore.getState();
  if (!active) return;
  if (!imageUrl) return toast.error('无法读取该图片数据，请重试或换一张图');
  const made: FocusCrop = {
    id: `focuscrop-${Date.now()}-${Math.random().toString(36).slice(2, 8)}`,
    imageUrl,
    displayName: node.data.name?.trim() || '裁剪区域',
    sourceNodeId: node.id,
    sourceImageUrl,
  };
  if (target === 'workbench' && workbenchNodeId) handToWorkbench(workbenchNodeId, made, node.id);
  else setFocusCrops(consoleCropTarget, [made]);
  sendWindowEvent('orvex_close_focus_editor');
}
