import { useState } from 'react';
import { errorMessage } from '@/common/errors';
import { platformHost } from '@/platform/platformHost';
import { userService } from '../userService';

/** The WeChat authorisation, in a window of the host or, in a browser, on a page of its own. */
export function useWeChatOAuthLogin({ onAuthSuccess }: { onAuthSuccess: () => void }) {
  const [loading, setLoading] = useState(false);
  const [error, setError] = useState('');

  /** Answers what went wrong; nothing after a login and when the user closed the window. */
  async function authorise(): Promise<string | undefined> {
    const answer = await platformHost.auth.wechatOAuthLogin();
    if (answer.cancelled) return undefined;
    if (!answer.success || !answer.data) return answer.message || '微信登录失败';
    const stored = await userService.loginWithWeChatResult(answer.data, answer.cookies ?? '');
    if (!stored.success) return stored.message;
    onAuthSuccess();
    return undefined;
  }

  async function login() {
    if (typeof platformHost.auth.wechatOAuthLogin !== 'function') {
      return setError('微信登录服务不可用，请稍后重试');
    }
    setError('');
    setLoading(true);
    const failure = await authorise().catch(thrown => errorMessage(thrown, '微信登录失败'));
    if (failure) setError(failure);
    setLoading(false);
  }

  return { login, loading, error, setError };
}
