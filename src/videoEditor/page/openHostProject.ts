import { errorMessage } from '@/common/errors';
import type { EditorCore } from '../core/EditorCore';
import { initGpuRenderer, isGpuRendererAvailable } from '../render/gpuEffects';
import { editorStorage } from '../storage/editorStorage';
import { NewerProjectError } from '../storage/projectStore';

export interface HostProject {
  projectId: string;
  projectName: string;
}

/** A fault inside the compositor says more than the failure that it caused. */
function takeCompositorPanic(): string | undefined {
  const slots = globalThis as { __wasmPanic?: string };
  const panic = slots.__wasmPanic;
  delete slots.__wasmPanic;
  return panic;
}

/** Loads the canvas project's cut, or creates it the first time. Answers what to tell the user when that fails. */
export async function openHostProject(
  { project, renderer }: EditorCore,
  { projectId: id, projectName }: HostProject,
  signal: AbortSignal,
): Promise<string | undefined> {
  let failurePrefix = '剪辑工程打开失败：';
  try {
    await initGpuRenderer();
    renderer.setDegraded(!isGpuRendererAvailable());
    // A cut under a made-up id would never be found again.
    if (!id) return '没有打开的画布项目，请回到画布后重新进入剪辑。';
    // The storage would run them by itself, but without telling the dialog.
    await project.ensureStorageMigrations();
    const exists = await editorStorage.projectExists({ id });
    if (signal.aborted) return undefined;
    if (exists) {
      failurePrefix = '剪辑工程载入失败，数据可能已损坏：';
      await project.loadProject({ id });
    } else {
      await project.createNewProject({ id, name: projectName || '未命名剪辑' });
    }
    return undefined;
  } catch (error) {
    if (signal.aborted) return undefined;
    if (error instanceof NewerProjectError) return error.message;
    return takeCompositorPanic() || failurePrefix + errorMessage(error);
  }
}
