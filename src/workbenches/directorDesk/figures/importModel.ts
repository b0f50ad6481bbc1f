import { storeFile } from '@/storage/assets/storeFile';
import type { ImportedAsset } from '../scene/assets';

export const modelFileEndings = ['.fbx', '.obj'] as const;

/** Stores a model of the user's for good. The answer is for `director.addImportedAsset`. */
export async function importModelFile(file: File): Promise<Pick<ImportedAsset, 'fileName' | 'name' | 'url'>> {
  const [, name, extension] = /^(.*)\.(fbx|obj)$/i.exec(file.name) ?? [];
  if (!extension) throw new Error('当前仅支持 FBX / OBJ 模型文件');
  const { url } = await storeFile(file, extension.toLowerCase());
  return { fileName: file.name, name: name || file.name, url };
}
