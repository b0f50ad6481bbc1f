import { useCallback } from 'react';
import { useLoader } from '@/account/useLoader';
import { errorMessage } from '@/common/errors';
import { fetchWorkDetail } from '../requests/browse';

/**
 * Reads what was written about a work when it was handed in before: sent with empty fields, it would lose that. Nothing
 * is handed in until it has been read, or can't be.
 */
export function useEarlierWork(templateId: string | undefined) {
  const load = useCallback(async () => (templateId ? fetchWorkDetail(templateId) : undefined), [templateId]);
  const { data: work, loading: isReading, error } = useLoader(load);
  return {
    work,
    isReading,
    error: error ? errorMessage(error, '上次填写的内容读取失败，重新提交会覆盖它') : undefined,
  };
}
