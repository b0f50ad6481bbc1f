import { useEffect, useEffectEvent, useState } from 'react';
import { platformHost } from '@/platform/platformHost';
import { userService } from '../userService';
import { type ScanLoginState, startScanLogin } from './scanLogin';

export interface ScanLogin extends ScanLoginState {
  /** Gives the session up and starts another one. */
  refresh(): void;
}

export function useScanLogin({
  onAuthSuccess,
  enabled,
}: {
  onAuthSuccess: () => void;
  enabled: boolean;
}): ScanLogin {
  const [state, setState] = useState<ScanLoginState>({ status: 'loading', qrUrl: '', message: '' });
  const [session, setSession] = useState(0);
  const onSuccess = useEffectEvent(onAuthSuccess);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another session number asks for another session.
  useEffect(() => {
    if (!enabled) return;
    return startScanLogin({
      auth: platformHost.auth,
      storeLogin: (user, cookies) => userService.loginWithUserData(user, cookies, 'wechat-mp-scan'),
      onChange: setState,
      onSuccess: () => onSuccess(),
    });
  }, [enabled, session]);
  return { ...state, refresh: () => setSession(number => number + 1) };
}
