/*
 * Draws the workspace's top row. The way back and the fullscreen switch are there for everybody;
 * the status and the controls of the agent's process appear only when the host's state has `devUi`
 * set. It keeps no state: labels, icons and pressed marks follow from the props, and clicks go to
 * the parent or directly to the runtime.
 */
import { ArrowLeft, Maximize2, Minimize2, Puzzle, RotateCw, ScrollText, Square } from 'lucide-react';
import { Button } from '@/kit/controls/Button';
import type { AgentRuntime } from '../runtime/useAgentRuntime';
import type { WorkspaceActions } from './useQelWorkspaceActions';
import styles from './workspace.module.css';

/**
 * Indexed directly with the runtime's phase, so a phase added there needs its label here.
 */
const phaseLabels = { stopped: '未运行', starting: '启动中', ready: '就绪', failed: '失败' };

interface QelWorkspaceToolbarProps {
  runtime: AgentRuntime;
  actions: WorkspaceActions;
  isFullscreen: boolean;
  areLogsOpen: boolean;
  /** There are incompatible plugins. */
  hasWarning: boolean;
  onBack(): void;
  /**
   * One callback for both directions: the parent flips the value, and icon, title and pressed mark
   * follow from `isFullscreen`.
   */
  onFullscreen(): void;
  onPlugins(): void;
  onLogs(): void;
}

export function QelWorkspaceToolbar(props: QelWorkspaceToolbarProps) {
  // The buttons wait for different things: stop and restart for a reset or any open request,
  // plugins only for a reset. Back, fullscreen and logs are never disabled.
  const { runtime, actions, isFullscreen, areLogsOpen, hasWarning } = props;
  // A version such as 1.2.3 is shown as v1.2.3; a missing one, or 'dev', shows nothing.
  const { phase, runtimeVersion, devUi } = runtime.state;
  // `as const` keeps the literal types. Without it both values would widen to string, which a
  // union of variants or sizes doesn't accept.
  const tool = { variant: 'ghost', size: 'sm' } as const;
  return (
    <header className={styles.toolbar}>
      <Button
        {...tool}
        iconLeft={<ArrowLeft />}
        title="返回画布（TavrelAgent 继续在后台运行）"
        onClick={props.onBack}
      >
        返回画布
      </Button>
      {devUi && (
        <span className={styles.status} data-phase={hasWarning ? 'warning' : phase}>
          {hasWarning ? '就绪 · 有不兼容插件' : phaseLabels[phase]}
          {runtimeVersion && runtimeVersion !== 'dev' && <small>v{runtimeVersion}</small>}
        </span>
      )}
      <span className={styles.gap} />
      <Button
        {...tool}
        iconLeft={isFullscreen ? <Minimize2 /> : <Maximize2 />}
        title={isFullscreen ? '收回为侧边抽屉' : '撑满画布区（含画布内的浮动栏）'}
        aria-label={isFullscreen ? '收回' : '全屏'}
        aria-pressed={isFullscreen}
        onClick={props.onFullscreen}
      >
        <span className={styles.word}>{isFullscreen ? '收回' : '全屏'}</span>
      </Button>
      {devUi && phase !== 'stopped' && (
        <Button
          {...tool}
          iconLeft={<Square />}
          aria-label="停止TavrelAgent"
          title="停止TavrelAgent 子进程（会话会保留，下次启动还在）"
          disabled={actions.isBusy}
          onClick={runtime.stop}
        >
          <span className={styles.word}>停止</span>
        </Button>
      )}
      {devUi && (
        <>
          <Button
            {...tool}
            iconLeft={<Puzzle />}
            title="管理已装插件"
            disabled={actions.resetting}
            onClick={props.onPlugins}
          >
            插件
          </Button>
          <Button
            {...tool}
            iconLeft={<RotateCw />}
            title="重启TavrelAgent 子进程"
            disabled={actions.isBusy}
            onClick={runtime.restart}
          >
            重启
          </Button>
          <Button
            {...tool}
            iconLeft={<ScrollText />}
            title={areLogsOpen ? '收起运行日志面板' : '查看运行日志'}
            aria-pressed={areLogsOpen}
            onClick={props.onLogs}
          >
            {areLogsOpen ? '收起日志' : '日志'}
          </Button>
        </>
      )}
    </header>
  );
}
