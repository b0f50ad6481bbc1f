import { installationAddresses } from '@/common/installation';
import { EditorCore } from '../core/EditorCore';
import { importMediaFiles } from '../media/import/importMediaFiles';
import { editorStorage } from '../storage/editorStorage';

/** Imports and stores a file under an id of one's choice, without a toast or a change of the frame rate. */
async function addMedia(id: string, file: File): Promise<void> {
  const { project, media } = EditorCore.getInstance();
  const [item] = await importMediaFiles({ files: [file] });
  if (!item) throw new Error(`${file.name} can't be imported`);
  const mediaAsset = { ...item, id };
  await editorStorage.saveMediaAsset({ projectId: project.getActive().metadata.id, mediaAsset });
  media.dropAsset({ id });
  media.setAssets({ assets: [...media.getAssets(), mediaAsset] });
}

declare global {
  /** Tools for developers, in the console of the editor's frame on practice services. */
  var TavrelCut: { editor: EditorCore; storage: typeof editorStorage; addMedia: typeof addMedia } | undefined;
}

export function offerDeveloperTools(): void {
  if (installationAddresses().sandboxPage)
    globalThis.TavrelCut = { editor: EditorCore.getInstance(), storage: editorStorage, addMedia };
}
