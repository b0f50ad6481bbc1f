import { getParloApiKey } from '../apiConfig';
import { useAuthState } from '../authState';
import { askToLogIn } from '../login/askToLogIn';

/** For whoever is logged in, and has got no key with it. */
export const noTokenText = '没有取到登录令牌，请退出重新登录';

/** Why the maker's gateway can't be asked for anything. Who isn't logged in is shown the way. */
export function refuseWithoutKey(): string | undefined {
  if (getParloApiKey()) return undefined;
  if (useAuthState.getState().isAuthenticated) return noTokenText;
  void askToLogIn('登录后才能使用这项功能。');
  return '还没有登录，请登录后重试';
}

/** The key that comes with the login. */
export function requireGatewayKey(): string {
  const refusal = refuseWithoutKey();
  if (refusal) throw new Error(refusal);
  return getParloApiKey() ?? '';
}
