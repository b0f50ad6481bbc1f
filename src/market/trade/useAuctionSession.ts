/*
 * Reads one auction and keeps it with the state of its loading and refreshing. A reload starts
 * from empty, while a refresh leaves the auction in view; a number per request lets late answers
 * be dropped.
 */
import { useCallback, useEffect, useRef, useState } from 'react';
import { errorCode, errorMessage } from '@/common/errors';
import { isRecord } from '@/common/isRecord';
import type { MktAuctionDetail } from '../records';
import { fetchAuction } from '../requests/trade';

interface Session {
  auction: MktAuctionDetail | null;
  isLoading: boolean;
  error: string | null;
  errorCode: string | null;
  isRefreshing: boolean;
  refreshError: string | null;
}

const empty: Session = {
  auction: null,
  isLoading: true,
  error: null,
  errorCode: null,
  isRefreshing: false,
  refreshError: null,
};

async function readAuction(id: string): Promise<MktAuctionDetail> {
  const answer: unknown = await fetchAuction(id);
  // An answer that isn't a record with a text id becomes an error here, and so takes the same path
  // as a failed request.
  if (!isRecord(answer) || typeof answer.id !== 'string') {
    throw new Error('场次信息获取失败（服务端响应格式异常）');
  }
  return answer as unknown as MktAuctionDetail;
}

const failureText = (failure: unknown, otherwise: string) =>
  errorCode(failure) === 'NOT_FOUND'
    ? '本场竞价已结束或作品已下架，场次详情不再公开展示'
    : errorMessage(failure, otherwise);

/** One auction with the viewer's own bid in it. The latest request counts. */
export function useAuctionSession(auctionId: string) {
  const [session, setSession] = useState(empty);
  const latest = useRef(0);

  const load = useCallback(
    async (isRefresh: boolean): Promise<void> => {
      const request = ++latest.current;
      setSession(last => (isRefresh ? { ...last, isRefreshing: true } : empty));
      try {
        const auction = await readAuction(auctionId);
        if (request === latest.current) setSession({ ...empty, auction, isLoading: false });
      } catch (failure) {
        // A failure of an overtaken request must not show over the newer one's state.
        if (request !== latest.current) return;
        const ended = { isLoading: false, isRefreshing: false, errorCode: errorCode(failure) ?? null };
        // An auction already in view stays, and the failure goes to refreshError; with none, it
        // goes to error.
        setSession(({ auction }) =>
          auction
            ? { ...empty, ...ended, auction, refreshError: failureText(failure, '最新状态刷新失败') }
            : { ...empty, ...ended, error: failureText(failure, '场次加载失败') },
        );
      }
    },
    [auctionId],
  );
  const reload = useCallback(() => load(false), [load]);
  const refresh = useCallback(() => load(true), [load]);
  useEffect(() => {
    void reload();
    return () => {
      // After unmounting or a change of auctionId, no answer still under way matches the number,
      // so none is stored.
      latest.current++;
    };
  }, [reload]);
  return { ...session, reload, refresh };
}
