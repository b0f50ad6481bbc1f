import { X } from 'lucide-react';
import { useState } from 'react';
import { readSetting, settingsKeys } from '@/common/settings';
import { IconButton } from '@/kit/controls/IconButton';
import { zLayers } from '@/kit/zLayers';
import styles from './debug.module.css';

function capture(): Record<string, string> {
  const root = document.documentElement;
  return {
    theme: readSetting(settingsKeys.theme) || 'not set',
    htmlClass: root.className,
    bodyBg: getComputedStyle(document.body).backgroundColor,
    rootBg: getComputedStyle(root).getPropertyValue('--bg-app'),
    viewport: `${innerWidth}x${innerHeight}`,
    userAgent: `${navigator.userAgent.slice(0, 50)}...`,
    timestamp: new Date().toISOString(),
  };
}

/** What support asks for when a user sees nothing but black. */
export function BlackScreenDebugOverlay() {
  const [facts, setFacts] = useState<Record<string, string> | null>(capture);
  if (!facts) return null;
  return (
    <aside className={styles.panel} style={{ zIndex: zLayers.BLOCKER }}>
      <header>
        黑屏调试信息
        <IconButton size="sm" label="关闭" onClick={() => setFacts(null)}>
          <X color="white" />
        </IconButton>
      </header>
      {Object.entries(facts).map(([key, value]) => (
        <div key={key}>
          {key}: {value}
        </div>
      ))}
      <footer>按 F12 查看控制台以获取更多信息</footer>
    </aside>
  );
}
