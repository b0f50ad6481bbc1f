import { toast } from '@/kit/dialogs/toast';

let isTold = false;

/**
 * Tells the user that the storage root takes no copies of what was saved, once until it does again: a save comes every
 * few seconds.
 */
export function noteDiskWrite(error?: string): void {
  if (error !== undefined && !isTold) {
    toast.warning(
      `项目已存入本机数据库，但存储目录写不进去，磁盘上的副本没有更新。请检查磁盘空间或重新连接存储盘。（${error}）`,
      8000,
    );
  }
  isTold = error !== undefined;
}
