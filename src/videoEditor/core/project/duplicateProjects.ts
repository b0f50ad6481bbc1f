import type { EditorProject, ProjectMetadata } from '../../model/project';
import { editorStorage } from '../../storage/editorStorage';
import { toast } from '../../ui/toast';
import { copyProject } from './projectList';

async function loadSources(ids: readonly string[]): Promise<EditorProject[]> {
  const loaded = await Promise.all(ids.map(id => editorStorage.loadProject({ id })));
  const missing = ids.filter((_, index) => !loaded[index]);
  if (missing.length === 0) return loaded.flatMap(found => found?.project ?? []);
  if (missing.length === 1) toast.error('未找到项目', { description: '请重试' });
  else toast.error('部分项目未找到', { description: '部分项目未能找到' });
  throw new Error(`未找到以下项目：${missing.join(', ')}`);
}

async function copyMedia(sourceId: string, projectId: string): Promise<void> {
  for (const mediaAsset of await editorStorage.loadAllMediaAssets({ projectId: sourceId })) {
    URL.revokeObjectURL(mediaAsset.url);
    await editorStorage.saveMediaAsset({ projectId, mediaAsset });
  }
}

/** Stores a copy of each project with its media, and none when one of them is missing. */
export async function storeProjectCopies(
  ids: readonly string[],
  saved: readonly ProjectMetadata[],
): Promise<ProjectMetadata[]> {
  const copies: ProjectMetadata[] = [];
  for (const source of await loadSources(ids)) {
    const project = copyProject(
      source,
      [...saved, ...copies].map(({ name }) => name),
    );
    // The record comes last, so that a full disk leaves no copy that lacks its media.
    await copyMedia(source.metadata.id, project.metadata.id);
    await editorStorage.saveProject({ project });
    copies.push(project.metadata);
  }
  return copies;
}
