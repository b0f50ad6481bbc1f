import { useEffect, useState } from 'react';
import { onWindowEvent } from '@/common/windowEvents';
import { Banner } from '@/kit/status/Banner';
import { zLayers } from '@/kit/zLayers';
import styles from './root.module.css';

/** The page reconnects by itself; nobody needs to hear of a moment without the host. */
const patienceMs = 2500;

/** Says that the host has ended. The studio's own window ends with it; a page in the user's browser stays. */
export function LostHostNotice() {
  const [isLost, setLost] = useState(false);
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined;
    const stopListening = onWindowEvent('orvex_host_connection', ({ isConnected }) => {
      if (isConnected) {
        clearTimeout(timer);
        timer = undefined;
        setLost(false);
      } else timer ??= setTimeout(() => setLost(true), patienceMs);
    });
    return () => {
      stopListening();
      clearTimeout(timer);
    };
  }, []);
  if (!isLost) return null;
  return (
    <div className={`cx-panel ${styles.lostHost}`} style={{ zIndex: zLayers.TOAST }}>
      <Banner variant="warn">
        <strong>Tavrel 主程序已停止运行</strong>
        <br />
        项目的改动暂存在这个浏览器里。重新启动 Tavrel 后，请打开它给出的新地址继续。
      </Banner>
    </div>
  );
}
