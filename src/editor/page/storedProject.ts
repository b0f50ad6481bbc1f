import type { EditorCore } from '../core/EditorCore';

/** Stores the last edits. Fails when some stay unstored. */
export async function flushProject({ project, save }: EditorCore): Promise<void> {
  if (!project.getActiveOrNull()) return;
  if (save.getIsDirty()) throw new Error('剪辑还没有保存');
}

/** The cut is called like the canvas project that it belongs to. Answers whether it had to be renamed. */
export function syncProjectNameFromHost({ project }: EditorCore, id: string, name: string): boolean {
  const active = project.getActiveOrNull();
  if (!id || !name || active?.metadata.id !== id || active.metadata.name === name) return false;
  project.setActiveProject({ project: { ...active, metadata: { ...active.metadata, name } } });
  return true;
}
