import { toast } from '@/kit/dialogs/toast';
import { captureViewport, type ViewportCaptureRequest } from '../../store/bindings';
import { activeDirectorNode } from '../../store/deskNode';
import { director, useDirectorStore } from '../../store/director';

const underWay = new Set<Promise<void>>();

/** Takes pictures of what the viewport shows, for a camera or the active one. */
export function takeCaptures(request: ViewportCaptureRequest): Promise<void> {
  const taking = take(request).finally(() => underWay.delete(taking));
  underWay.add(taking);
  return taking;
}

/** Whoever sends the pictures means also those that were just taken. */
export const capturesTaken = () => Promise.all(underWay);

async function take(request: ViewportCaptureRequest): Promise<void> {
  const node = activeDirectorNode();
  if (useDirectorStore.getState().project.cameras.length === 0) return toast.error('请先新建机位');
  try {
    const shots = await captureViewport(request);
    const urls = shots.map(({ dataUrl }) => dataUrl).filter(Boolean);
    // The desk may have been closed meanwhile, or show another scene.
    if (activeDirectorNode() !== node) return;
    if (urls.length === 0) return toast.error('截图失败：未生成图像');
    director.addCameraCaptures(request.cameraId ?? null, urls);
    const shown = request.preset === 'current' ? '当前视角' : `${urls.length} 个方位`;
    toast.success(`已截图：${shown} → 相机截图列表`);
  } catch (error) {
    toast.failure('截图失败', error);
  }
}
