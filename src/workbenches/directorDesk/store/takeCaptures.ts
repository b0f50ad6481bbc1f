import { toast } from '@/kit/dialogs/toast';
import { changeWorkbench } from '@/projects/nodeWork';
import { currentProject, leftOriginProject } from '@/projects/open/openProject';
import { readDirectorScene } from '../document/readScene';
import type { DirectorDeskProject } from '../records';
import { addCameraCaptures } from '../scene/cameras';
import { captureViewport, type ViewportCaptureRequest } from './bindings';
import { activeDirectorNode } from './deskNode';
import { director, useDirectorStore } from './director';
import { storedSceneOf } from './storedScene';

const underWay = new Set<Promise<void>>();

/** Takes pictures of the scene, and adds them to a camera. */
export function takeCaptures(request: ViewportCaptureRequest): Promise<void> {
  const taking = take(request).finally(() => underWay.delete(taking));
  underWay.add(taking);
  return taking;
}

/** Waits for pictures that are still being taken. Call this before sending captures or leaving the project. */
export const capturesTaken = () => Promise.all(underWay);

/** Changes a scene that is no longer open in the desk. Answers false when its node is gone. */
export const changeClosedScene = (
  nodeId: string,
  change: (desk: DirectorDeskProject) => DirectorDeskProject,
): boolean =>
  changeWorkbench(nodeId, data => {
    const desk = readDirectorScene(storedSceneOf(data));
    return desk && { directorDeskProject: JSON.stringify(change(desk)) };
  });

async function take(request: ViewportCaptureRequest): Promise<void> {
  const [nodeId, projectId] = [activeDirectorNode()?.nodeId, currentProject()?.id];
  const { cameras, activeCameraId } = useDirectorStore.getState().project;
  if (cameras.length === 0) return toast.error('请先新建机位');
  // Chosen now: by the time the picture is stored, the user may look through another camera.
  const cameraId = request.cameraId ?? activeCameraId;
  try {
    const shots = await captureViewport(request);
    const urls = shots.map(({ dataUrl }) => dataUrl).filter(Boolean);
    if (urls.length === 0) return toast.error('截图失败：未生成图像');
    // A copy of the project has a node with the same id.
    if (leftOriginProject(projectId)) return;
    if (activeDirectorNode()?.nodeId === nodeId) director.addCameraCaptures(cameraId, urls);
    else if (!nodeId || !changeClosedScene(nodeId, desk => addCameraCaptures(desk, cameraId, urls))) return;
    const single = request.source === 'camera-panel' ? '当前机位' : '当前视角';
    const shown = request.preset === 'current' ? single : `${urls.length} 个方位`;
    toast.success(`已截图：${shown} → 相机截图列表`);
  } catch (error) {
    toast.failure('截图失败', error);
  }
}
