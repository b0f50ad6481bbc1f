import { CircleArrowUp } from 'lucide-react';
import { useState } from 'react';
import { Button } from '@/kit/controls/Button';
import { Banner } from '@/kit/status/Banner';
import { webLinkOf } from '@/platform/openLink';
import { platformHost } from '@/platform/platformHost';
import type { ForceUpgradeInfo } from '@/platform/update/forceUpgrade';
import { WindowControls } from '../titleBar/WindowControls';
import {
  allowsInApp,
  allowsManual,
  Changelog,
  DownloadProgress,
  InAppButton,
  LinkButton,
  VersionLine,
} from './pieces';
import styles from './update.module.css';

/** Stands in place of the studio while this version may not be used. */
export function BlockScreen({ info, onRetry }: { info: ForceUpgradeInfo; onRetry(): Promise<void> }) {
  const [isChecking, setChecking] = useState(false);
  const canUpdate = platformHost.capabilities.autoUpdate;
  const mirrors = info.mirrors?.filter(mirror => webLinkOf(mirror?.url));
  async function retry() {
    setChecking(true);
    await onRetry();
    setChecking(false);
  }
  return (
    <main className={styles.blockScreen}>
      <WindowControls closeMode="direct" corner />
      <div className={`cx-stack cx-apart ${styles.stack}`}>
        <CircleArrowUp size={36} className={styles.emblem} aria-hidden />
        <h1>需要更新后才能继续使用</h1>
        <p>这个版本已停止服务。你的项目和素材都保留着，更新后可以接着用。</p>
        <VersionLine label="当前版本" version={info.currentVersion} />
        <VersionLine label="最低版本" version={info.minVersion} />
        {info.latestVersion && <VersionLine label="最新版本" version={info.latestVersion} />}
        {info.changelog && <Changelog text={info.changelog} />}
        {info.reason === 'cache' && (
          <Banner variant="warn">暂时无法连接更新服务，请检查网络后重新检查更新。</Banner>
        )}
        {!canUpdate && (
          <Banner variant="err">当前环境不支持自动下载，请使用「腾讯云下载」或网盘镜像。</Banner>
        )}
        <DownloadProgress />
        <div className="cx-wrap">
          {canUpdate && info.reason === 'server' && allowsInApp(info) && <InAppButton />}
          {allowsManual(info) && <LinkButton url={info.downloadUrl} />}
          {mirrors?.map(({ url, name }) => (
            <LinkButton key={url} url={url} label={name || '网盘镜像'} />
          ))}
          <Button variant="ghost" loading={isChecking} onClick={retry}>
            重新检查
          </Button>
        </div>
      </div>
    </main>
  );
}
