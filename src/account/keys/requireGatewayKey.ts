import { getParloApiKey } from '../apiConfig';
import { useAuthState } from '../authState';
import { askToLogIn } from '../login/askToLogIn';

/** The key that comes with the login. Without one the user is shown the way to it, and what needed it fails. */
export function requireGatewayKey(): string {
  const key = getParloApiKey();
  if (key) return key;
  if (useAuthState.getState().isAuthenticated) throw new Error('没有取到登录令牌，请退出重新登录');
  void askToLogIn('登录后才能使用这项功能。');
  throw new Error('还没有登录，请登录后重试');
}
