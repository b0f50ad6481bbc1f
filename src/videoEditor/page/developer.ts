import { installationAddresses } from '@/common/installation';
import { EditorCore } from '../core/EditorCore';
import { importMediaFiles } from '../media/import/importMediaFiles';
import { editorStorage } from '../storage/editorStorage';
import { collectLinkedAttachments } from '../timeline/placement/magnet';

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

const createTools = () => ({
  editor: EditorCore.getInstance(),
  storage: editorStorage,
  addMedia,
  collectLinkedAttachments,
});

declare global {
  /** Tools for developers, in the console of the editor's frame on practice services. */
  var TavrelCut: ReturnType<typeof createTools> | undefined;
}

export function offerDeveloperTools(): void {
  if (installationAddresses().sandboxPage) globalThis.TavrelCut = createTools();
}
