/*
 * Shows the first installation of the runtime in one of three states: an offer with the download's
 * size, the progress with a way to cancel, or the failure with a retry. Pressing the button starts
 * the work through `useInstallation`, whose end either goes to the parent or is kept here as the
 * failure. The progress itself comes from the parent.
 */
import { useEffect, useState } from 'react';
import type { RuntimeInstallProgress } from '@/common/agent/records';
import { Button } from '@/kit/controls/Button';
import { Spinner } from '@/kit/status/Loading';
import { agentHost } from '../runtime/useAgentRuntime';
import panel from '../view/workspace.module.css';
import styles from './install.module.css';
import { formatMegabytes, installPercent, installStageText } from './progressText';
import { cancelInstallation, useInstallation } from './useInstallation';

/** In bytes; null when nobody can tell, undefined until then. */
function useDownloadSize(): number | null | undefined {
  const [size, setSize] = useState<number | null>();
  useEffect(() => {
    // A missing host or method becomes a rejection, so it ends in null like a failed probe and the
    // text doesn't wait for ever.
    const probe = agentHost()?.probeRuntimeManifest?.() ?? Promise.reject();
    probe.then(
      answer => setSize(answer.ok ? answer.totalBytes : null),
      () => setSize(null),
    );
  }, []);
  return size;
}

function offerText(size: number | null | undefined): string {
  // A size of 0 is no use to the reader either and falls through to the text for an unknown size.
  if (size) return `首次使用需下载运行时，约 ${formatMegabytes(size)}。`;
  return size === undefined
    ? '首次使用需下载运行时，正在获取具体大小…'
    : '首次使用需下载运行时（暂时无法获取具体大小，可直接开始下载）。';
}

function Progress({ progress }: { progress: RuntimeInstallProgress | null }) {
  // Null before the first report and while the total isn't known, which shows the spinner. A
  // percentage of 0 already shows the bar.
  const percent = progress && installPercent(progress);
  return (
    <div className={styles.progress} aria-live="polite">
      {percent === null ? <Spinner size={24} /> : <progress max={100} value={percent} />}
      <span>{progress ? installStageText(progress) : '正在准备下载…'}</span>
      {progress && progress.totalBytes > 0 && (
        <small>
          {formatMegabytes(progress.receivedBytes)} / {formatMegabytes(progress.totalBytes)}
        </small>
      )}
    </div>
  );
}

interface QelRuntimeInstallPanelProps {
  installing: RuntimeInstallProgress | null;
  onInstalled(): void;
  onShowLogs(): void;
  onLater(): void;
}

export function QelRuntimeInstallPanel(props: QelRuntimeInstallPanelProps) {
  const { installing, onInstalled, onShowLogs, onLater } = props;
  const [failure, setFailure] = useState<string>();
  const size = useDownloadSize();
  // Only undefined means success. An empty or blank reason is still a failure and gets the general
  // text.
  const { isInstalling, install } = useInstallation('first', reason => {
    if (reason === undefined) onInstalled();
    else setFailure(reason.trim() || '安装失败，请重试');
  });

  function begin() {
    // The failure is checked first when rendering, so it has to go before a retry's progress can
    // be seen.
    setFailure(undefined);
    install();
  }

  if (failure !== undefined)
    return (
      <div className={panel.body} role="alert">
        <p className={panel.failure}>{failure}</p>
        <div className={panel.buttons}>
          <Button onClick={begin}>重试</Button>
          <Button variant="secondary" onClick={onShowLogs}>
            查看日志
          </Button>
        </div>
      </div>
    );
  // Either sign is enough: `isInstalling` covers the time before the first progress report, and
  // `installing` an installation that this panel didn't begin.
  if (installing || isInstalling)
    return (
      <div className={panel.body}>
        <Progress progress={installing} />
        <Button variant="secondary" onClick={cancelInstallation}>
          取消
        </Button>
      </div>
    );
  return (
    <div className={panel.body}>
      <p>{offerText(size)}</p>
      <div className={panel.buttons}>
        <Button onClick={begin}>开始下载</Button>
        <Button variant="secondary" onClick={onLater}>
          稍后
        </Button>
      </div>
    </div>
  );
}
