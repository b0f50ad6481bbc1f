import { errorMessage } from '@/common/errors';
import { isQuotaExceededError } from '../../storage/quota';
import { toast } from '../../ui/toast';

export interface MediaUploadResult {
  uploadedCount: number;
  assetNames?: string[];
}

function successText({ uploadedCount, assetNames = [] }: MediaUploadResult): string {
  return uploadedCount === 1 && assetNames[0]
    ? `${assetNames[0]} 上传成功`
    : `已上传 ${uploadedCount} 个素材`;
}

/** One toast that follows a batch. The work's result or failure goes on to the caller. */
export async function toastMediaUpload<Result extends MediaUploadResult>({
  filesCount,
  promise,
}: {
  filesCount: number;
  promise: Promise<Result> | (() => Promise<Result>);
}): Promise<Result> {
  const id = toast.loading(`正在上传素材（${filesCount}）…`);
  try {
    const result = await (typeof promise === 'function' ? letPageRepaint().then(promise) : promise);
    if (result.uploadedCount > 0) toast.success(successText(result), { id });
    else toast.warning('没有素材被上传', { id });
    return result;
  } catch (error) {
    toast.error('素材上传失败', { id });
    throw error;
  }
}

export const letPageRepaint = () => new Promise<void>(resolve => setTimeout(resolve));

/** Answers whether the failure was a full storage, and so has been shown. */
export function toastQuotaFailure(error: unknown): boolean {
  if (!isQuotaExceededError({ error })) return false;
  toast.error('浏览器存储空间不足', { id: 'storage-full', description: errorMessage(error) });
  return true;
}

export function toastUnstoredMedia(names: readonly string[]): void {
  toast.error(`${names.length} 个素材未能保存`, { description: names.join('、') });
}
