import { useCallback, useState } from 'react';
import { useLoader } from '@/account/useLoader';
import { errorMessage } from '@/common/errors';
import { referralChanges } from '../changes';
import type { PageRange, Rows } from './referralClient';

/** Reads anew after each change. What was read last stays while that fails. */
export function useReferralData<Data>(load: () => Promise<Data>) {
  const { data, loading, error, reload } = useLoader(load, referralChanges.add);
  const [last, setLast] = useState<{ data: Data }>();
  if (data !== undefined && data !== last?.data) setLast({ data });
  return {
    data: data ?? last?.data,
    loading,
    error: error === undefined ? undefined : errorMessage(error, '加载失败'),
    reload,
  };
}

/** A list in pages. It begins at its first page when `load` changes, so keep that stable. */
export function useReferralPages<List extends Rows<unknown>>(
  load: (range: PageRange) => Promise<List>,
  firstSize = 10,
) {
  const [chosen, choose] = useState({ page: 1, pageSize: firstSize, of: load });
  const page = chosen.of === load ? chosen.page : 1;
  const { pageSize } = chosen;
  const { data, ...state } = useReferralData(
    useCallback(() => load({ p: page, page_size: pageSize }), [load, page, pageSize]),
  );
  return {
    ...state,
    data,
    items: (data?.items ?? []) as NonNullable<List['items']>,
    pager: {
      page,
      pageSize,
      total: data?.total ?? 0,
      onPage: (page: number) => choose({ page, pageSize, of: load }),
      onPageSize: (pageSize: number) => choose({ page: 1, pageSize, of: load }),
    },
  };
}
