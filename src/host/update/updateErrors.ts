import { errorMessage } from '@/common/errors';

/** A failure of the updater in the user's words. */
export function describeUpdateError(text: string): string {
  if (/ENOSPC|EDQUOT/.test(text)) return '磁盘空间不足，请清理后重试。';
  if (/ENOTFOUND|EAI_AGAIN|getaddrinfo|ECONNREFUSED|ECONNRESET|ETIMEDOUT|network|net::/i.test(text)) {
    return '连接发布源失败，请检查网络后重试。';
  }
  if (/404|not\s?found|no such|cannot find|status code 4\d\d/i.test(text)) {
    return '未找到对应版本的安装包（可能尚未上传到发布源 COS），请稍后重试或联系管理员。';
  }
  return text || '下载更新失败';
}

/** A connection that breaks off says only "aborted": its code says what happened. */
export function describeUpdateFailure(error: unknown, fallback = ''): string {
  const isCutOff = (error as NodeJS.ErrnoException | undefined)?.code === 'ECONNRESET';
  return describeUpdateError(isCutOff ? 'ECONNRESET' : errorMessage(error, fallback));
}
