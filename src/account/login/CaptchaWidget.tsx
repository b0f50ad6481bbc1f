import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { loadCaptcha } from './captchaScript';
import styles from './login.module.css';

/** Reports each token that the user's answer gives; nothing when it has expired or failed. */
export function CaptchaWidget({
  siteKey,
  onToken,
}: {
  siteKey: string;
  onToken: (token: string | undefined) => void;
}) {
  const box = useRef<HTMLDivElement>(null);
  const [failed, setFailed] = useState(false);
  const report = useEffectEvent(onToken);
  useEffect(() => {
    let live = true;
    let remove = () => {};
    setFailed(false);
    loadCaptcha().then(
      turnstile => {
        if (!live || !box.current) return;
        const widget = turnstile.render(box.current, {
          sitekey: siteKey,
          theme: 'auto',
          callback: token => report(token),
          'error-callback': () => report(undefined),
          'expired-callback': () => report(undefined),
        });
        remove = () => turnstile.remove(widget);
      },
      () => live && setFailed(true),
    );
    return () => {
      live = false;
      remove();
    };
  }, [siteKey]);
  return (
    <div ref={box} className={styles.captcha}>
      {failed && <p role="alert">人机验证加载失败，请检查网络后刷新页面</p>}
    </div>
  );
}
