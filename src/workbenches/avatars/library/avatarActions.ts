import type { MediaKind } from '@/canvas/model/originality/records';
import { insertMedium } from '@/canvas/view/results/insertMedium';
import { errorMessage } from '@/common/errors';
import { maskSecrets } from '@/common/redact';
import { toast } from '@/kit/dialogs/toast';
import { useSaveToLibraryDialog } from '@/library/saving/useSaveToLibraryDialog';
import { confirmGivingUp } from '@/orders/confirmGivingUp';
import { readAddressBlob } from '@/storage/media/assetBytes';
import { saveFileAs } from '@/storage/media/download/saveFileAs';
import { isAvatarNameTaken, nameTakenMessage } from '../names';
import type { AvatarRecord, PendingClip } from '../records';
import { avatarLibrary, pendingClips } from '../services';

export const notify = (text: string, kind?: 'success') => toast[kind ?? 'warning'](text);
export const reasonOf = (error: unknown) => maskSecrets(errorMessage(error, '未知原因'));

/** The asset library's dialog for what is made here. */
export const useMediumSaving = (verb = '加入') =>
  useSaveToLibraryDialog({
    onDone: ({ error }) =>
      error === undefined
        ? notify(`已${verb}资产库`, 'success')
        : notify(`${verb}资产库失败：${maskSecrets(error)}`),
  });

/** Saves a medium where the user says. */
export async function downloadMedium(url: string, fileName: string, title: string): Promise<void> {
  const type = fileName.endsWith('.mp4') ? 'video/mp4' : 'image/png';
  try {
    const saved = await saveFileAs(fileName, () => readAddressBlob(url, type), { title });
    if (saved === 'saved') notify('已保存到本地', 'success');
  } catch (error) {
    notify(`下载失败：${reasonOf(error)}`);
  }
}

/** The clip that a digital human speaks in, or its portrait. */
export const mediumOf = ({ videoUrl, imageUrl }: AvatarRecord) =>
  videoUrl ? ({ kind: 'video', url: videoUrl } as const) : ({ kind: 'image', url: imageUrl } as const);

/** Stores a medium and puts it on the canvas. False when the canvas takes nothing now, which it says itself. */
export async function placeOnCanvas(kind: MediaKind, url: string, name: string): Promise<boolean> {
  toast.info('正在插入画布…');
  const inserted = await insertMedium({
    kind,
    medium: url,
    feature: '数字人',
    origin: { origin: 'generated', channel: 'generate' },
    data: { name },
  });
  return inserted !== undefined;
}

export async function importAvatar(avatar: AvatarRecord) {
  const { kind, url } = mediumOf(avatar);
  try {
    if (await placeOnCanvas(kind, url, avatar.name)) notify('已导入画布', 'success');
  } catch (error) {
    notify(`导入画布失败：${reasonOf(error)}`);
  }
}

export function downloadAvatar(avatar: AvatarRecord): Promise<void> {
  const { kind, url } = mediumOf(avatar);
  return downloadMedium(url, `${avatar.name}.${kind === 'video' ? 'mp4' : 'png'}`, '保存数字人');
}

export async function renameAvatar({ id }: AvatarRecord, name: string): Promise<boolean> {
  if (isAvatarNameTaken(name, avatarLibrary.list(), id)) {
    notify(nameTakenMessage);
    return false;
  }
  const isKept = await avatarLibrary.update(id, { name });
  if (!isKept) notify('改名失败：名字不能超过 20 个字，或本机存储写入被拒绝');
  return isKept;
}

export async function dismissClip({ id, clip, task }: PendingClip): Promise<void> {
  if ((!clip && !task) || (await confirmGivingUp())) pendingClips.dismiss(id);
}

export async function deleteAvatar({ id }: AvatarRecord): Promise<boolean> {
  const isGone = await avatarLibrary.remove(id);
  if (!isGone) notify('删除失败：本机存储写入被拒绝，请稍后重试');
  return isGone;
}
