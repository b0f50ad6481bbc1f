import { cloudSaveFailed } from '@/common/bridge/projectFileApi';
import { errorMessage } from '@/common/errors';
import { formatBytes } from '@/common/formatBytes';

const sizeFailure = /data cannot be cloned|quota|memory|datacloneerror/i;
const localSaveFailed = '项目保存失败';

export const isFullStore = (error: unknown): boolean =>
  /quota/i.test(`${error instanceof Error ? error.name : ''} ${errorMessage(error)}`);

/** What the user reads when a project can't be stored. The browser's own text doesn't say that the size is the reason. */
export function toProjectSaveError(
  error: unknown,
  totalBytes: () => number,
  migratedMediaCount: number,
): Error {
  const name = error instanceof Error ? error.name : '';
  // The browser often gives such a failure no other text than its name.
  const message = errorMessage(error, name);
  if (!sizeFailure.test(message) && !sizeFailure.test(name)) {
    return error instanceof Error ? error : new Error(message);
  }
  return new Error(
    `${localSaveFailed}：项目数据过大或浏览器存储空间不足。已尝试转存 ${migratedMediaCount} 个内嵌媒体，` +
      `当前估算大小 ${formatBytes(totalBytes())}。原始错误：${message}`,
    { cause: error },
  );
}

/** What the user reads when a save has failed. Some failures say so themselves. */
export function describeSaveFailure(error: unknown): string {
  const message = errorMessage(error, '未知错误');
  const isNamed = message.startsWith(localSaveFailed) || message.startsWith(cloudSaveFailed);
  return isNamed ? message : `保存失败：${message}`;
}
