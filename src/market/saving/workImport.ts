import { extensionOf, mediaKindForExtension } from '@/common/mediaTypes';
import type { Filing } from '@/library/saving/records';
import { callMarketplaceApi } from '@/platform/marketplaceApi';
import { notifyLibraryChanged } from '@/storage/events';
import { assetFolderStore } from '@/storage/library/folders/folderRegistry';
import type { LibraryMediaType } from '@/storage/library/libraryManager';
import { libraryManager } from '@/storage/services';
import { isWebMedium } from '../chain/checkChain';
import { part } from '../requests/query';

interface ExportAnswer {
  kind?: string;
  name?: string;
  prompt?: string | null;
  download_url?: string | null;
  mime_type?: string | null;
}

/** The part of a work that goes into the library. */
export type WorkMaterial =
  { kind: 'prompt'; prompt: string } | { kind: 'media'; downloadUrl: string; mediaType: LibraryMediaType };

export function detectWorkMediaType(mimeType: string | null | undefined, url: string): LibraryMediaType {
  const [major = ''] = (mimeType ?? '').trim().toLowerCase().split('/');
  const kinds: readonly LibraryMediaType[] = ['video', 'audio', 'image'];
  const [path = ''] = url.split('?');
  const ofName = mediaKindForExtension(extensionOf(path));
  return kinds.find(kind => kind === major) ?? kinds.find(kind => kind === ofName) ?? 'image';
}

/** Fails with a text for the user when the plaza's answer holds nothing to keep. */
export function planWorkImport({ kind, prompt, download_url, mime_type }: ExportAnswer): WorkMaterial {
  if (kind === 'prompt') {
    if (!prompt?.trim()) throw new Error('服务端未返回提示词正文，无法加入资产库');
    return { kind, prompt };
  }
  const downloadUrl = download_url?.trim() ?? '';
  // The address is a stranger's: a file of this machine is no work.
  if (!isWebMedium(downloadUrl)) throw new Error('服务端未返回作品文件地址，无法加入资产库');
  return { kind: 'media', downloadUrl, mediaType: detectWorkMediaType(mime_type, downloadUrl) };
}

export const exportWork = async (templateId: string): Promise<WorkMaterial> =>
  planWorkImport(
    await callMarketplaceApi<ExportAnswer>('GET', `/api/mkt/templates/${part(templateId)}/export`),
  );

export interface MaterialRequest {
  material: WorkMaterial;
  name: string;
  category: string;
  pinyinPrefix: string;
  filing: Filing;
}

/** Stores a copy of the work itself. A film goes from its address into the store, however long it is. */
export async function importWorkToLibrary(
  { material, name, category, pinyinPrefix, filing: { customCatId, folderId } }: MaterialRequest,
  templateId: string,
): Promise<void> {
  if (material.kind === 'prompt') {
    await libraryManager.saveTextToLibrary(material.prompt, name, category, pinyinPrefix, templateId);
  } else {
    const { downloadUrl, mediaType } = material;
    const id = await libraryManager.saveToLibrary(
      downloadUrl,
      category,
      mediaType,
      name,
      undefined,
      pinyinPrefix,
      templateId,
    );
    if (customCatId) assetFolderStore.moveAssetsToCustomCategory([id], customCatId);
    if (folderId) assetFolderStore.assignAssetToFolder(id, folderId);
  }
  notifyLibraryChanged();
}

export const hasSameAssetName = (name: string, names: readonly (string | undefined)[]): boolean =>
  name.trim() !== '' && names.some(other => (other ?? '').trim() === name.trim());
