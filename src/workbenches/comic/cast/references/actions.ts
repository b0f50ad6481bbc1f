import { isCanvasReadonly } from '@/canvas/model/readonlyState';
import { createLog } from '@/common/log';
import { confirmDialog } from '@/kit/dialogs/confirmDialog';
import type { ReferencePick } from '@/library/picking/useReferenceImageSourcePicker';
import { currentProject } from '@/projects/open/openProject';
import { persistMediaBytes } from '@/storage/assets/persistMedia';
import { readImageBlobSize } from '@/storage/media/naturalSize';
import { comicToast } from '../../editor/projectEdits';
import { activeScope } from '../../project/chapters';
import { hasGeneratedPages } from '../../project/comicProject';
import { currentComic, patchComic } from '../../project/patch';
import { comicParts, findComicRun } from '../../project/runs';
import type { ComicAsset } from '../../records';
import { drawAddedAsset } from '../sheetBatch';
import { drawSheet } from '../sheets/drawSheet';
import { type AssetDraft, withAssetEdit, withNewAsset, withoutAsset, withReference } from './assetEdits';

const log = createLog('ComicReference');

export type ReferenceField = 'image' | 'styleImage';

const staleNote = '全部已出图页面将标记为「待重新生成」。';

/** Changes a reference after the user has agreed that drawn pages become outdated; at once while no page is drawn. */
export function confirmReferenceChange(nodeId: string, action: () => void): void {
  if (isCanvasReadonly()) return;
  const isAgreed = hasGeneratedPages(currentComic(nodeId))
    ? confirmDialog({
        title: '确认修改参考图',
        message: '修改参考图将导致全部已出图页面标记为「待重新生成」，继续？',
        confirmLabel: '继续',
        danger: false,
      })
    : Promise.resolve(true);
  void isAgreed.then(isConfirmed => isConfirmed && action());
}

/** A blank picture, unlike a missing one, isn't ordered by any batch. */
const notDrawn = { image: '' };

const stopSheet = (nodeId: string, assetId: string) =>
  findComicRun(nodeId, comicParts.sheet(assetId))?.stop();

export function setReference(
  nodeId: string,
  assetId: string,
  field: ReferenceField,
  { url, libraryAssetId }: ReferencePick,
): void {
  // The sheet that is being drawn mustn't replace what the user has chosen.
  if (field === 'image') stopSheet(nodeId, assetId);
  const fields =
    field === 'image'
      ? { image: url, drawnFrom: undefined, libraryAssetId, task: undefined }
      : { styleImage: url };
  patchComic(nodeId, comic => withReference(comic, assetId, fields));
}

export async function uploadReference(
  nodeId: string,
  assetId: string,
  field: ReferenceField,
  file: File,
): Promise<void> {
  const projectId = currentProject()?.id;
  try {
    // A picture that can't be decoded would otherwise fail only when a page is drawn after it.
    await readImageBlobSize(file);
    const { url } = await persistMediaBytes(await file.arrayBuffer(), 'image', file.type, file.name);
    if (projectId === currentProject()?.id) setReference(nodeId, assetId, field, { url });
  } catch (error) {
    log.error('读取参考图失败', error);
    comicToast(field === 'image' ? '读取参考图失败' : '读取画风参考图失败');
  }
}

export async function removeReference(nodeId: string, { id, name }: ComicAsset, field: ReferenceField) {
  if (isCanvasReadonly()) return;
  const what = field === 'image' ? '参考图' : '画风参考图';
  const note = hasGeneratedPages(currentComic(nodeId)) ? staleNote : '';
  const isConfirmed = await confirmDialog({
    title: `删除${what}`,
    message: `删除「${name}」的${what}？${note}`,
    confirmLabel: '删除',
  });
  if (!isConfirmed) return;
  if (field === 'image') stopSheet(nodeId, id);
  const fields =
    field === 'image'
      ? { ...notDrawn, drawnFrom: undefined, libraryAssetId: undefined, task: undefined }
      : { styleImage: undefined, styleDescription: undefined };
  patchComic(nodeId, comic => withReference(comic, id, fields));
}

export const orderSheet = (nodeId: string, assetId: string) =>
  confirmReferenceChange(nodeId, () => {
    const place = { projectId: currentProject()?.id ?? '', nodeId };
    void drawSheet(place, assetId, { words: { done: '设定图已生成。', failed: '设定图生成失败' } });
  });

/** Answers false when the comic can't be changed now. */
export const saveAsset = (nodeId: string, assetId: string, draft: AssetDraft): boolean =>
  patchComic(nodeId, comic => {
    const patch = withAssetEdit(comic, assetId, draft);
    // The sheet that is being drawn would show the asset as it was before this edit.
    if (patch) stopSheet(nodeId, assetId);
    return patch;
  });

/** Adds an asset. `draws` orders its picture at once. Answers false when the comic can't be changed now. */
export function addAsset(nodeId: string, draft: AssetDraft, draws: boolean): boolean {
  let added: ComicAsset | undefined;
  const isTaken = patchComic(nodeId, comic => {
    const { asset, patch } = withNewAsset(comic, activeScope(comic), draft, draws ? {} : notDrawn);
    added = asset;
    return patch;
  });
  if (isTaken && added && draws) void drawAddedAsset(nodeId, added);
  return isTaken;
}

export async function deleteAsset(nodeId: string, { id, name }: ComicAsset): Promise<void> {
  if (isCanvasReadonly()) return;
  const { pages } = currentComic(nodeId);
  const stale = withoutAsset(currentComic(nodeId), id)?.pages?.filter(page => !pages.includes(page)).length;
  const note = stale ? `参考它的 ${stale} 页将标记为「待重新生成」。` : '';
  const isConfirmed = await confirmDialog({
    title: '删除素材',
    message: `删除「${name}」和它的设定？${note}`,
    confirmLabel: '删除',
  });
  if (!isConfirmed) return;
  stopSheet(nodeId, id);
  patchComic(nodeId, comic => withoutAsset(comic, id));
}
