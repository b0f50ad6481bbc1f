import { toast } from '@/kit/dialogs/toast';

/** The records that the storage root has refused, projects by their ids, and how each is written again. */
const unwritten = new Map<string, () => void>();

/**
 * Tells the user that copies on the disk fall behind what was saved; once, until all could be written again: a save comes
 * every few seconds.
 */
export function noteDiskFailure(file: string, error: string, writeAgain: () => void): void {
  if (unwritten.size === 0) {
    toast.warning(
      `项目已存入本机数据库，但无法写入存储路径，磁盘上的副本没有更新。请检查磁盘空间，或重新连接存储路径所在的磁盘。（${error}）`,
      8000,
    );
  }
  unwritten.set(file, writeAgain);
}

/** The disk is there again for all that has missed it. */
export function noteDiskWrite(file: string): void {
  unwritten.delete(file);
  for (const writeAgain of unwritten.values()) writeAgain();
}
