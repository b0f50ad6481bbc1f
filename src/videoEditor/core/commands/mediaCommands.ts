import { editorLog } from '../../log';
import { toastQuotaFailure, toastUnstoredMedia } from '../../media/import/importToasts';
import { isMediaBacked } from '../../model/elements';
import { type FrameRate, frameRateToNumber, sameFrameRate } from '../../model/frames';
import { generateUUID } from '../../model/ids';
import { highestVideoFps, type MediaAsset, type MediaAssetDraft } from '../../model/media';
import { listElements, type SceneTracks } from '../../model/tracks';
import { editorStorage } from '../../storage/editorStorage';
import { toast } from '../../ui/toast';
import type { EditorCore } from '../EditorCore';
import { Command } from './Command';

// Imports are no steps of the history, so an undo touches its own asset and never sets a whole list back.

interface AssetAddress {
  projectId: string;
  assetId: string;
}

interface RemovedAsset {
  asset: MediaAsset;
  index: number;
}

function deleteElementsOfMedia({ timeline }: EditorCore, mediaId: string): void {
  const tracks = timeline.getTracks();
  const elements = (tracks ? listElements(tracks) : [])
    .filter(({ element }) => isMediaBacked(element) && element.mediaId === mediaId)
    .map(({ trackId, elementId }) => ({ trackId, elementId }));
  if (elements.length > 0) timeline.deleteElements({ elements });
}

function takeOut({ media, save }: EditorCore, { projectId, assetId: id }: AssetAddress, failureLine: string) {
  const index = media.getAssets().findIndex(asset => asset.id === id);
  const asset = media.dropAsset({ id });
  if (!asset) return undefined;
  save
    .track(editorStorage.deleteMediaRecord({ projectId, id }))
    .catch(error => editorLog.error(failureLine, error));
  return { asset, index };
}

function putBack({ media, save }: EditorCore, projectId: string, { asset, index }: RemovedAsset): void {
  const mediaAsset = { ...asset, url: URL.createObjectURL(asset.file) };
  media.setAssets({ assets: media.getAssets().toSpliced(index, 0, mediaAsset) });
  save.track(editorStorage.restoreMediaRecord({ projectId, mediaAsset })).catch(error => {
    editorLog.error('Failed to restore media item on undo:', error);
    toast.error(`「${asset.name}」未能保存`, { description: '关闭剪辑后它会丢失，请重新导入。' });
  });
}

/** The asset is there at once, and is stored behind the user's back. */
export class AddMediaAssetCommand extends Command<{ projectId: string; asset: MediaAssetDraft }> {
  private readonly assetId = generateUUID();
  private removed?: RemovedAsset;
  private storing = Promise.resolve();

  getAssetId(): string {
    return this.assetId;
  }

  /** Answers once the asset is stored, or taken out again because it couldn't be. */
  whenSettled(): Promise<void> {
    return this.storing;
  }

  execute(): void {
    const { editor } = this;
    const mediaAsset = { ...this.input.asset, id: this.assetId };
    editor.media.setAssets({ assets: [...editor.media.getAssets(), mediaAsset] });
    const previousFps = editor.project.getActiveOrNull()?.settings.fps;
    const raisedFps = editor.project.ratchetFpsForImportedMedia({ importedAssets: [mediaAsset] });

    this.storing = editor.media.storeAsset({ projectId: this.input.projectId, mediaAsset }).catch(error => {
      editorLog.error('Failed to save media item:', error);
      this.removed = undefined;
      editor.media.dropAsset({ id: this.assetId });
      deleteElementsOfMedia(editor, this.assetId);
      if (previousFps && raisedFps) lowerFpsAgain(editor, previousFps, raisedFps);
      if (!toastQuotaFailure(error)) toastUnstoredMedia([mediaAsset.name]);
    });
    editor.save.track(this.storing);
  }

  /** A raised frame rate stays. */
  undo(): void {
    const address = { projectId: this.input.projectId, assetId: this.assetId };
    this.removed = takeOut(this.editor, address, 'Failed to delete media item on undo:');
  }

  override redo(): void {
    if (this.removed) putBack(this.editor, this.input.projectId, this.removed);
  }
}

function lowerFpsAgain({ project, media }: EditorCore, previous: FrameRate, raised: FrameRate): void {
  const current = project.getActiveOrNull()?.settings.fps;
  const isStillNeeded = highestVideoFps(media.getAssets()) >= frameRateToNumber(raised);
  if (current && sameFrameRate({ a: current, b: raised }) && !isStillNeeded)
    project.updateSettings({ settings: { fps: previous }, pushHistory: false });
}

/** Takes the clips that use the asset with it. */
export class DeleteMediaAssetCommand extends Command<AssetAddress> {
  private removed?: RemovedAsset;
  private tracks?: SceneTracks;

  execute(): void {
    const { editor, input } = this;
    this.tracks = editor.timeline.getTracks();
    this.removed = takeOut(editor, input, 'Failed to delete media item:');
    if (this.removed) deleteElementsOfMedia(editor, input.assetId);
    else editorLog.error('Media asset not found:', input.assetId);
    if (this.tracks === editor.timeline.getTracks()) this.tracks = undefined;
  }

  undo(): void {
    if (this.removed) putBack(this.editor, this.input.projectId, this.removed);
    if (this.tracks) this.editor.timeline.updateTracks(this.tracks);
  }
}

export class RenameMediaAssetCommand extends Command<AssetAddress & { name: string }> {
  private previousName?: string;

  execute(): void {
    this.previousName = this.rename(this.input.name);
  }

  undo(): void {
    if (this.previousName !== undefined) this.rename(this.previousName);
  }

  /** Answers the name that it had. */
  private rename(name: string): string | undefined {
    const { media, save } = this.editor;
    const { projectId, assetId: id } = this.input;
    const oldName = media.getAsset({ id })?.name;
    if (oldName === undefined) return void editorLog.error('Media asset not found:', id);
    const show = (shown: string) =>
      media.setAssets({
        assets: media.getAssets().map(asset => (asset.id === id ? { ...asset, name: shown } : asset)),
      });
    show(name);
    save.track(editorStorage.renameMediaAsset({ projectId, id, name })).catch(error => {
      editorLog.error('Failed to rename media asset:', error);
      show(oldName);
      toast.error('重命名失败');
    });
    return oldName;
  }
}
