import { resolveStorageRoot } from '@/storage/storageRoot';

/** Checks that files can be stored. Otherwise fails with a text that tells the user what to do. */
export async function requireStorageRoot(): Promise<void> {
  if (await resolveStorageRoot({ ensureDefault: true })) return;
  throw new Error('未找到可用的存储路径，请先在设置中配置存储目录');
}
