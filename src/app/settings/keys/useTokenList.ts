/*
 * Keeps a token list in step with a cache that the caller supplies, and refreshes it from the
 * gateway. A refresh needs a logged-in account and no running cooldown; on success the tokens go
 * to the cache and from there into state. Failures lead to a toast, or to an offer to log in again
 * when the session seems to have expired.
 */
import { useEffect, useState } from 'react';
import { useApiConfigStore } from '@/account/apiConfig';
import { fetchTokenList, type GatewayTokenEntry } from '@/account/keys/gatewayTokens';
import { errorMessage } from '@/common/errors';
import { sendWindowEvent } from '@/common/windowEvents';
import { confirmDialog } from '@/kit/dialogs/confirmDialog';
import { toast } from '@/kit/dialogs/toast';

async function tellFailure(lead: string, message: string, status?: number) {
  // The text is searched as well as the status, because a thrown error arrives here without one.
  const hasExpired =
    /invalid tokens|120 seconds|令牌无效|无效令牌/i.test(message) || status === 401 || status === 403;
  if (!hasExpired) return toast.error(lead + message);
  const wantsLogin = await confirmDialog({
    title: '登录状态已过期',
    message: '登录状态已过期或无效，需要重新登录才能获取令牌列表。',
    confirmLabel: '重新登录',
    cancelLabel: '保持当前状态',
    danger: false,
  });
  if (wantsLogin) sendWindowEvent('orvex_request_relogin');
}

/** The account's tokens as a settings page shows them. A failed refresh leaves them as they were. */
export function useTokenList(
  readCache: () => GatewayTokenEntry[],
  writeCache: (tokens: GatewayTokenEntry[]) => void,
) {
  const [tokenList, setTokenList] = useState(readCache);
  const [isLoadingTokens, setLoading] = useState(false);
  const [tokenRefreshCooldown, setCooldown] = useState(0);
  // Each second sets a lower value, which runs the effect again: 5, 4, 3, 2, 1, 0, and at 0 no
  // further timer starts. The cleanup stops the timer on unmount.
  useEffect(() => {
    if (tokenRefreshCooldown === 0) return;
    const timer = setTimeout(() => setCooldown(tokenRefreshCooldown - 1), 1000);
    return () => clearTimeout(timer);
  }, [tokenRefreshCooldown]);

  function replaceTokens(tokens: GatewayTokenEntry[]) {
    writeCache(tokens);
    // Reads back from the cache, so the page shows the tokens just as the next mount would.
    setTokenList(readCache());
  }

  async function handleRefreshTokens() {
    const { tavrelAccountId, tavrelSystemToken } = useApiConfigStore.getState();
    if (!tavrelAccountId) return toast.warning('请先登录以获取账户ID');
    if (tokenRefreshCooldown > 0) return toast.info(`请等待 ${tokenRefreshCooldown} 秒后再刷新`);
    if (!tavrelSystemToken) return toast.warning('系统令牌为空，请尝试重新登录');
    setLoading(true);
    try {
      const { reply, tokens } = await fetchTokenList();
      // The account may have changed during the request, and these tokens belong to the former
      // one. The `finally` still ends the loading state.
      if (useApiConfigStore.getState().tavrelAccountId !== tavrelAccountId) return;
      // An empty list is treated as a failure. The report is not awaited, so loading ends while
      // its dialog may still be open.
      if (tokens.length === 0)
        return void tellFailure('获取令牌列表失败: ', reply.message || '未知错误', reply.status);
      replaceTokens(tokens);
      // Only a successful refresh starts the wait of five seconds; after a failure the user can
      // retry at once.
      setCooldown(5);
    } catch (error) {
      void tellFailure('刷新令牌列表失败: ', errorMessage(error, '未知错误'));
    } finally {
      setLoading(false);
    }
  }

  return { tokenList, isLoadingTokens, tokenRefreshCooldown, replaceTokens, handleRefreshTokens };
}
