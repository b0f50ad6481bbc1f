import { createLog } from '@/common/log';
import { orderBook } from '@/orders/services';
import { readAccountId } from '@/platform/identity';
import { platformHost } from '@/platform/platformHost';
import { projectCloudSync } from '@/projects/cloudSync';
import { askBeforeClosing, mayEndPage } from './mayEndPage';
import { flushPendingWrites } from './pendingWrites';

const log = createLog('closeWindow');

/** Who waits for uploads that rest longer, as those to a full cloud do, waits in vain. */
const soonMs = 60_000;

const countOf = (count: Promise<number>) =>
  count.catch(error => {
    log.warn('关闭前没有数清还在路上的素材:', error);
    return 0;
  });

/** Asks about what goes on only while the studio runs: until the next start, links expire and other devices wait. */
async function mayInterruptTransfers(): Promise<boolean> {
  const downloads = await countOf(orderBook.countShown());
  const shown = `${downloads} 个结果已经显示，但文件还没有下载完。现在关闭，下次打开时才会接着下载，那时链接可能已经失效。`;
  if (downloads > 0 && !(await askBeforeClosing('还有结果没有存到本机', shown, '继续等待'))) return false;
  const uploads = await countOf(platformHost.cloudMedia.pendingCount(readAccountId(), Date.now() + soonMs));
  const waiting = `还有 ${uploads} 个素材没有上传完。现在关闭，其他设备要等这台电脑再次打开 Tavrel 后才能看到它们。`;
  return uploads === 0 || askBeforeClosing('还有素材没有上传到云端', waiting, '继续等待');
}

/** Closes the window once what waits had its chance. False when the user would rather stay. */
export async function closeWindow(): Promise<boolean> {
  if (!(await mayEndPage())) return false;
  // The project that was just saved names the media that are still to be uploaded.
  const sync = projectCloudSync.flush(3000).catch(error => log.warn('关闭前云同步未完成:', error));
  await Promise.all([flushPendingWrites(), sync]);
  if (!(await mayInterruptTransfers())) return false;
  platformHost.shell.confirmClose();
  return true;
}
