/*
 * Offers a newer runtime in a line above or beside the running agent's work, and follows the
 * update to its end. The check supplies the offer, the installation hook supplies the outcome, and
 * the parent supplies the progress. The first matching state is shown, in this order: failure,
 * finished update, progress, offer.
 */
import { type ReactNode, useCallback, useEffect, useRef, useState } from 'react';
import type { RuntimeInstallProgress } from '@/common/agent/records';
import { Button } from '@/kit/controls/Button';
import { onQelRuntimeInstallSettled } from '../installSignal';
import { agentHost } from '../runtime/useAgentRuntime';
import styles from '../view/workspace.module.css';
import { formatMegabytes, installStageText } from './progressText';
import { cancelInstallation, useInstallation } from './useInstallation';

interface Update {
  latestVersion: string;
  totalBytes: number;
}

/** Asks as soon as the agent is in use, and again when an installation may have answered it. */
function useUpdateCheck(active: boolean): Update | undefined {
  const [update, setUpdate] = useState<Update>();
  // A ref, so that the question is asked once however often `active` changes, and without another
  // render.
  const isAsked = useRef(false);
  const ask = useCallback(async () => {
    const answer = await agentHost()
      ?.checkRuntimeUpdate?.()
      .catch(() => undefined);
    // A failed check says nothing about versions, so an earlier offer stays.
    if (!answer?.ok) return;
    const { updateAvailable, latestVersion, totalBytes } = answer;
    const isOffered = updateAvailable === true && typeof latestVersion === 'string';
    // A valid answer without an update withdraws the offer, as after a successful installation.
    setUpdate(isOffered ? { latestVersion, totalBytes } : undefined);
  }, []);
  useEffect(() => {
    if (!active || isAsked.current) return;
    isAsked.current = true;
    void ask();
  }, [active, ask]);
  // This runs even while the agent isn't active, and after failed installations too, since the
  // signal tells only that one has ended.
  useEffect(() => onQelRuntimeInstallSettled(ask), [ask]);
  return update;
}

function Line({ text, children }: { text: string; children: ReactNode }) {
  return (
    <div className={styles.banner} role="status">
      <span title={text}>{text}</span>
      {children}
    </div>
  );
}

interface QelRuntimeUpdateBannerProps {
  /** The agent is in use. */
  active: boolean;
  installing: RuntimeInstallProgress | null;
  onRestart(): void;
}

export function QelRuntimeUpdateBanner({ active, installing, onRestart }: QelRuntimeUpdateBannerProps) {
  const update = useUpdateCheck(active);
  // Undefined while there is nothing to tell, which lets the progress or the offer through. An
  // object marks a failure, so that its text can't be mistaken for one of the two words.
  const [outcome, setOutcome] = useState<'updated' | 'dismissed' | { failure: string }>();

  const { install } = useInstallation('update', failure =>
    setOutcome(failure === undefined ? 'updated' : { failure }),
  );
  function begin() {
    // An old failure would hide the new attempt's progress, as it is checked first.
    setOutcome(undefined);
    install();
  }
  const button = { size: 'sm', variant: 'secondary' } as const;

  if (typeof outcome === 'object')
    return (
      <Line text={`运行时更新失败：${outcome.failure}`}>
        <Button size="sm" onClick={begin}>
          重试
        </Button>
        <Button {...button} onClick={() => setOutcome(undefined)}>
          关闭
        </Button>
      </Line>
    );
  if (outcome === 'updated')
    return (
      <Line text="运行时已更新，重启TavrelAgent 后生效">
        <Button
          size="sm"
          onClick={() => {
            // Set before the restart is asked for, so that the line goes away without waiting for
            // it.
            setOutcome('dismissed');
            onRestart();
          }}
        >
          立即重启
        </Button>
      </Line>
    );
  // The first installation shows in the workspace's middle.
  if (installing && active)
    return (
      <Line text={installStageText(installing)}>
        <Button key="cancel" {...button} onClick={cancelInstallation}>
          取消
        </Button>
      </Line>
    );
  // Checked after the progress: putting off the offer doesn't hide an installation that is
  // running.
  if (!update || outcome === 'dismissed') return null;
  return (
    <Line text={`有新版运行时 ${update.latestVersion}（约 ${formatMegabytes(update.totalBytes)}）`}>
      <Button size="sm" onClick={begin}>
        更新
      </Button>
      <Button {...button} onClick={() => setOutcome('dismissed')}>
        稍后
      </Button>
    </Line>
  );
}
