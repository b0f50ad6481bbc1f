import { Download, ExternalLink, RotateCw } from 'lucide-react';
import { useState } from 'react';
import type { UpgradeMethods } from '@/common/bridge/updateApi';
import { Button } from '@/kit/controls/Button';
import { Banner } from '@/kit/status/Banner';
import { ProgressBar } from '@/kit/status/ProgressBar';
import { openWebLink } from '@/platform/openLink';
import { installAndRestart, startDownload, useDownload } from './download';
import styles from './update.module.css';

/** How a release can be had. */
interface Offer {
  downloadUrl?: string;
  upgradeMethods?: UpgradeMethods;
}

export const allowsInApp = (offer: Offer) => offer.upgradeMethods?.inApp !== false;
export const allowsManual = (offer: Offer) =>
  offer.upgradeMethods?.tencentDownload !== false && Boolean(offer.downloadUrl);

export function VersionLine({ label, version }: { label: string; version: string }) {
  return (
    <p className={styles.line}>
      {label}
      <b className={styles.version}>v{version}</b>
    </p>
  );
}

export function Changelog({ text }: { text: string }) {
  return (
    <div className={`cx-frame ${styles.changelog}`}>
      <h4>更新内容</h4>
      <p>{text}</p>
    </div>
  );
}

export function DownloadProgress() {
  const { phase, percent, error } = useDownload();
  if (phase === 'idle') return null;
  if (phase === 'error') return <Banner variant="err">下载失败：{error}</Banner>;
  return (
    <div className={`cx-stack cx-apart ${styles.progress}`}>
      <p className={styles.line}>
        {phase === 'downloaded' ? '下载完成' : '正在后台下载'}
        <span className={styles.version}>{percent}%</span>
      </p>
      <ProgressBar value={percent} />
    </div>
  );
}

interface InAppButtonProps {
  installLabel?: string;
  onDownload?: () => unknown;
}

/** Downloads, then installs. */
export function InAppButton({ installLabel = '立即重启更新', onDownload = startDownload }: InAppButtonProps) {
  const { phase, percent } = useDownload();
  const [isInstalling, setInstalling] = useState(false);
  async function install() {
    setInstalling(true);
    await installAndRestart().finally(() => setInstalling(false));
  }
  if (phase === 'downloaded') {
    return (
      <Button iconLeft={<RotateCw size={14} />} loading={isInstalling} onClick={install}>
        {installLabel}
      </Button>
    );
  }
  const labels = {
    idle: '后台下载',
    downloading: percent > 0 ? `下载中 ${percent}%` : '正在准备下载…',
    error: '重新下载',
  };
  return (
    <Button iconLeft={<Download size={14} />} loading={phase === 'downloading'} onClick={() => onDownload()}>
      {labels[phase]}
    </Button>
  );
}

export function LinkButton({ url = '', label = '腾讯云下载' }: { url?: string; label?: string }) {
  return (
    <Button variant="secondary" iconLeft={<ExternalLink size={14} />} onClick={() => openWebLink(url)}>
      {label}
    </Button>
  );
}
