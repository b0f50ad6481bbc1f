import { useState } from 'react';
import type { CaptchaAnswer } from '@/common/bridge/gatewayApi';

export interface Captcha {
  /** Undefined when this edition asks for no captcha. */
  siteKey: string | undefined;
  /** Whether a request may go out: there is no captcha, or it is solved. */
  solved: boolean;
  /** Changes when a token was used, so that the widget makes a new one. */
  key: number;
  setToken(token: string | undefined): void;
  /** The token for one request. A token counts only once. */
  take(): CaptchaAnswer | undefined;
}

export function useCaptcha(siteKey: string | undefined): Captcha {
  const [token, setToken] = useState<string>();
  const [key, setKey] = useState(0);
  return {
    siteKey,
    solved: !siteKey || token !== undefined,
    key,
    setToken,
    take() {
      if (!token) return undefined;
      setToken(undefined);
      setKey(current => current + 1);
      return { captchaToken: token };
    },
  };
}
