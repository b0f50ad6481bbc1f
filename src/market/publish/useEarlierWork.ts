import { useCallback } from 'react';
import { useLoader } from '@/account/useLoader';
import { errorCode, errorMessage, failedAt } from '@/common/errors';
import { fetchWorkDetail } from '../requests/browse';

/**
 * Reads what was written about a work when it was handed in before: sent with empty fields, it would lose that. Nothing
 * is handed in until it has been read, or can't be.
 */
export function useEarlierWork(templateId: string | undefined) {
  const load = useCallback(async () => (templateId ? fetchWorkDetail(templateId) : undefined), [templateId]);
  const { data: work, loading: isReading, error, reload } = useLoader(load);
  // A deleted work has nothing to bring along.
  const hasFailed = error !== undefined && errorCode(error) !== 'NOT_FOUND';
  return {
    work,
    isReading,
    error: hasFailed ? errorMessage(failedAt('上次填写的内容读取失败，重新提交会覆盖它', error)) : undefined,
    reload,
  };
}
