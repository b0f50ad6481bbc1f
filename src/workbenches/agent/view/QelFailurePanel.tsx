/*
 * Shows why the agent failed to start and offers ways out of it. The text comes from the runtime's
 * state and its separately kept failure, and is split into a headline and an optional detail that
 * opens or stays folded by its content. The buttons call the runtime, the parent or the shared
 * workspace actions, whose flags disable or spin them.
 */
import { Button } from '@/kit/controls/Button';
import type { AgentRuntime } from '../runtime/useAgentRuntime';
import { classifyStartFailure, failureText } from '../runtime/viewState';
import type { WorkspaceActions } from './useQelWorkspaceActions';
import styles from './workspace.module.css';

/**
 * A detail that matches opens even when it is long or has line breaks, since it tells the user
 * what to do. Otherwise a single line of 60 characters opens and one of 61 stays folded.
 */
const asksForReinstall = /请重新安装|重新安装TavrelAgent 运行时/;

/** Short details are read at once; long ones are for whoever looks for the reason. */
const opensAtOnce = (detail: string) =>
  asksForReinstall.test(detail) || (detail.length <= 60 && !detail.includes('\n'));

interface QelFailurePanelProps {
  runtime: AgentRuntime;
  actions: WorkspaceActions;
  areLogsOpen: boolean;
  onLogs(): void;
}

export function QelFailurePanel({ runtime, actions, areLogsOpen, onLogs }: QelFailurePanelProps) {
  const { headline, detail } = classifyStartFailure(failureText(runtime.state, runtime.failure));
  // A running reset disables the other buttons, so that no restart or reinstall begins in the
  // middle of it.
  const { resetting, reinstalling } = actions;
  return (
    <div className={styles.body} role="alert">
      <h3 className={styles.failure}>{headline}</h3>
      {detail && (
        <details key={detail} className={styles.details} open={opensAtOnce(detail)}>
          <summary>详情</summary>
          <pre>{detail}</pre>
        </details>
      )}
      <div className={styles.buttons}>
        <Button disabled={resetting} onClick={runtime.restart}>
          重试
        </Button>
        <Button variant="secondary" disabled={resetting} onClick={onLogs}>
          {areLogsOpen ? '收起日志' : '查看日志'}
        </Button>
        <Button variant="secondary" loading={resetting} onClick={actions.handleResetHome}>
          重置TavrelAgent 数据…
        </Button>
        {runtime.state.runtimeVersion !== 'dev' && (
          <Button
            variant="secondary"
            loading={reinstalling}
            disabled={resetting}
            onClick={actions.handleReinstallRuntime}
          >
            重新安装运行时
          </Button>
        )}
      </div>
    </div>
  );
}
