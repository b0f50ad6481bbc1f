import { captchaOrigin } from '@/common/captchaOrigin';

/** The captcha service's own object, as far as it is used here. */
interface Turnstile {
  render(
    container: HTMLElement,
    options: {
      sitekey: string;
      theme: 'auto';
      callback(token: string): void;
      'error-callback'(): void;
      'expired-callback'(): void;
    },
  ): string;
  remove(widgetId: string): void;
}

declare global {
  var turnstile: Turnstile | undefined;
}

const address = `${captchaOrigin}/turnstile/v0/api.js?render=explicit`;

let loading: Promise<Turnstile> | undefined;

function addScript(): Promise<Turnstile> {
  return new Promise((resolve, reject) => {
    const script = document.createElement('script');
    script.src = address;
    script.async = true;
    script.onload = () => {
      if (globalThis.turnstile) resolve(globalThis.turnstile);
      else reject(new Error('the captcha script has not registered itself'));
    };
    script.onerror = () => {
      script.remove();
      reject(new Error('the captcha script has not loaded'));
    };
    document.head.append(script);
  });
}

/** Loads the captcha service once per page; after a failure the next caller tries again. */
export async function loadCaptcha(): Promise<Turnstile> {
  if (globalThis.turnstile) return globalThis.turnstile;
  loading ??= addScript().catch(error => {
    loading = undefined;
    throw error;
  });
  return loading;
}
