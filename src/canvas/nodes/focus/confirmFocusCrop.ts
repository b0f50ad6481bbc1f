import { connectEdge } from '@/canvas/model/commands/edges';
import type { FocusCrop } from '@/canvas/model/records';
import { removeSource } from '@/canvas/view/flow/grouping/feeding';
import { focusEditorStore } from '@/canvas/view/modes/focusEditor';
import { createLog } from '@/common/log';
import { sendWindowEvent } from '@/common/windowEvents';
import { cutRegion } from '@/generation/plan/cutRegion';
import { toast } from '@/kit/dialogs/toast';
import type { PixelRect } from '@/storage/media/output/imagePlan';
import type { NodeView } from '../registry/records';
import { sourceRectOf } from './focusBox';
import { consoleCropTarget, getFocusCrops, setFocusCrops } from './focusCropPool';

const log = createLog('canvas');

type CroppedNode = Pick<NodeView, 'id' | 'data' | 'size'>;

/** A node's card has one crop, and is wired to the node that it comes from. */
function handToWorkbench(targetNodeId: string, made: FocusCrop, sourceNodeId: string) {
  for (const { sourceNodeId: former } of getFocusCrops(targetNodeId)) {
    if (former && former !== sourceNodeId) removeSource(former, targetNodeId);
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
  const cut = await cutRegion(sourceImageUrl, picture => sourceRectOf(box, node.size, picture)).catch(error =>
    log.error('聚焦区域裁剪失败:', error),
  );
  const { active, target, workbenchNodeId } = focusEditorStore.getState();
  if (!active) return;
  if (!cut) return toast.error('无法读取该图片数据，请重试或换一张图');
  const made: FocusCrop = {
    id: `focuscrop-${Date.now()}-${Math.random().toString(36).slice(2, 8)}`,
    displayName: node.data.name?.trim() || '裁剪区域',
    sourceNodeId: node.id,
    ...cut,
  };
  if (target === 'workbench' && workbenchNodeId) handToWorkbench(workbenchNodeId, made, node.id);
  else setFocusCrops(consoleCropTarget, [made]);
  sendWindowEvent('orvex_close_focus_editor');
}
