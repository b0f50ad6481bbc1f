import type { EditorCore } from '../core/EditorCore';

/** Stores the last edits, and waits for the media that are on their way. Fails when some edits stay unstored. */
export async function flushProject({ project, save }: EditorCore): Promise<void> {
  if (!project.getActiveOrNull() || project.getIsLoading()) return;
  // First the edits: a large file may take longer than the page is given.
  await save.flush();
  await save.settleTrackedWork();
  if (save.getIsDirty()) await save.flush();
}

/** The cut is called like the canvas project that it belongs to. Answers whether it had to be renamed. */
export function syncProjectNameFromHost({ project }: EditorCore, id: string, name: string): boolean {
  const active = project.getActiveOrNull();
  if (!id || !name || active?.metadata.id !== id || active.metadata.name === name) return false;
  void project.renameProject({ id, name });
  return true;
}
