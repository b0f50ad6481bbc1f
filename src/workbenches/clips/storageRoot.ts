import { resolveStorageRoot } from '@/storage/storageRoot';

/** Fails, with what the user can do, where nothing could be stored. */
export async function requireStorageRoot(): Promise<void> {
  if (await resolveStorageRoot({ ensureDefault: true })) return;
  throw new Error('未找到可用的存储路径，请先在设置中配置存储目录');
}
