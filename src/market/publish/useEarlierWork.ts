import { useEffect, useState } from 'react';
import { errorMessage } from '@/common/errors';
import type { MktWorkDetail } from '../records';
import { fetchWorkDetail } from '../requests/browse';

/**
 * Reads what was written about a work when it was handed in before: sent with empty fields, it would lose that. Nothing
 * is handed in until it has been read, or can't be.
 */
export function useEarlierWork(templateId: string | undefined) {
  const [isReading, setReading] = useState(templateId !== undefined);
  const [work, setWork] = useState<MktWorkDetail>();
  const [error, setError] = useState<string>();
  useEffect(() => {
    if (!templateId) return;
    fetchWorkDetail(templateId)
      .then(setWork)
      .catch(failure => setError(errorMessage(failure, '上次填写的内容读取失败，重新提交会覆盖它')))
      .finally(() => setReading(false));
  }, [templateId]);
  return { isReading, work, error };
}
