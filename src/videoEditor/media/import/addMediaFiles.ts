import type { EditorCore } from '../../core/EditorCore';
import { editorLog } from '../../log';
import type { MediaAsset } from '../../model/media';
import { toast } from '../../ui/toast';
import { importMediaFiles } from './importMediaFiles';
import { toastMediaUpload, toastUnstoredMedia } from './importToasts';

/** Imports files into the open project and tells the user how it went. Answers those that were stored; never fails. */
export async function addMediaFiles({
  editor: { project, media, save },
  files,
  onProgress,
}: {
  editor: EditorCore;
  files: readonly File[];
  onProgress?: (state: { progress: number }) => void;
}): Promise<MediaAsset[]> {
  if (files.length === 0) return [];
  const projectId = project.getActiveOrNull()?.metadata.id;
  if (!projectId) {
    toast.error('没有活动项目');
    return [];
  }
  const stored: MediaAsset[] = [];
  const promise = async () => {
    const unstored: string[] = [];
    for (const item of await importMediaFiles({ files, onProgress })) {
      const asset = media.nameApart(item);
      const added = await media.addMediaAsset({ projectId, asset });
      if (added) stored.push(added);
      else unstored.push(asset.name);
    }
    if (unstored.length > 0) toastUnstoredMedia(unstored);
    return { uploadedCount: stored.length, assetNames: stored.map(({ name }) => name) };
  };
  await save
    .track(toastMediaUpload({ filesCount: files.length, promise }))
    .catch(error => editorLog.error('Error processing files:', error));
  return stored;
}
