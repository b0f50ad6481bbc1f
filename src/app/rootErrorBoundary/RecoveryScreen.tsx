import { useEffect } from 'react';
import { removeSettings } from '@/common/belongings';
import { errorMessage } from '@/common/errors';
import { Button } from '@/kit/controls/Button';
import { platformHost } from '@/platform/platformHost';
import { flushPendingWrites } from '../leaving/pendingWrites';
import { WindowControls } from '../titleBar/WindowControls';
import styles from './recovery.module.css';

export function describeThrown(error: unknown): string {
  return (error instanceof Error && error.stack) || errorMessage(error, String(error));
}

async function copy(text: string) {
  try {
    await navigator.clipboard.writeText(text);
  } catch {
    // The text is on the screen and can be selected.
  }
}

function clearAndReload() {
  try {
    removeSettings('emptiedCache');
  } finally {
    location.reload();
  }
}

/** Closes without a question: nothing is left here that could ask one. */
async function closeWindow() {
  platformHost.shell.ackCloseConfirm();
  await flushPendingWrites(3000).catch(() => {});
  platformHost.shell.confirmClose();
}

export function RecoveryScreen({ detail }: { detail: string }) {
  useEffect(() => platformHost.shell.onShowCloseConfirm(closeWindow), []);
  return (
    <main className={styles.screen}>
      <WindowControls closeMode="confirm" corner />
      <section className={styles.card}>
        <h1>应用启动出错</h1>
        <p>界面未能正常加载。下面是错误详情，请「复制错误」后发给开发者协助排查。</p>
        <pre className="cx-frame">{detail}</pre>
        <div className="cx-wrap">
          <Button onClick={() => location.reload()}>刷新重试</Button>
          <Button variant="secondary" onClick={() => copy(detail)}>
            复制错误
          </Button>
          <Button variant="secondary" onClick={clearAndReload}>
            清本地缓存并重试
          </Button>
        </div>
      </section>
    </main>
  );
}
