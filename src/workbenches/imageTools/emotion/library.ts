import { notifyLibraryChanged } from '@/storage/events';
import { assetFolderStore } from '@/storage/library/folders/folderRegistry';
import type { LibraryItem } from '@/storage/library/records';
import { libraryManager } from '@/storage/services';
import { maxPictureBytes, storePicture } from '../../pictureRuns/pictures';

/** An expression that the user has stored in the library, with its words. */
export interface EmotionLibraryEntry {
  id: string;
  url: string;
  label: string;
  text: string;
}

const categoryName = '表情';

const findCategory = () => assetFolderStore.listCustomCategories().find(({ name }) => name === categoryName);

const entryOf = ({ id, url, name, prompt, type }: LibraryItem): EmotionLibraryEntry[] =>
  type === 'image' && url && name && prompt ? [{ id, url, label: name, text: prompt }] : [];

export async function listEmotions(): Promise<EmotionLibraryEntry[]> {
  const category = findCategory()?.id;
  if (!category) return [];
  const { customCatAssignment: categories } = assetFolderStore;
  const items = await libraryManager.getNonSoraLibraryAssets();
  return items.filter(({ id }) => categories[id] === category).flatMap(entryOf);
}

const megabytes = (bytes: number) => (bytes / 1024 / 1024).toFixed(1);

/**
 * Stores an expression in the library. Fails with a text for the user if something is missing, before anything is
 * stored.
 */
export async function saveEmotionToLibrary(
  picture: Blob,
  givenLabel: string,
  givenText: string,
): Promise<EmotionLibraryEntry> {
  const [label, text] = [givenLabel.trim(), givenText.trim()];
  if (!label) throw new Error('请填写表情标题');
  if ([...label].length > 30) throw new Error('表情标题不能超过 30 字');
  if (!text) throw new Error('请填写表情描述（写清眉毛方向、眼睑开合、视线与嘴角状态）');
  if ([...text].length > 2000) throw new Error('表情描述不能超过 2000 字');
  if (picture.size > maxPictureBytes) {
    throw new Error(
      `表情图片约 ${megabytes(picture.size)}MB，超过 ${megabytes(maxPictureBytes)}MB 上限，请压缩后再上传`,
    );
  }
  const id = await libraryManager.saveToLibrary(await storePicture(picture), '人物', 'image', label, text);
  try {
    const category = findCategory() ?? assetFolderStore.createCustomCategory(categoryName);
    assetFolderStore.moveAssetsToCustomCategory([id], category.id);
  } finally {
    notifyLibraryChanged();
  }
  const entry = (await listEmotions()).find(other => other.id === id);
  if (!entry) throw new Error('表情保存后读回失败');
  return entry;
}
