/*
 * Puts the agent's workspace together: toolbar, banners, one main body, and the log and plugin
 * panels on demand. The runtime hook supplies the state and the calls that start and restart the
 * agent; the actions hook builds repairs on top of it, and both are handed down. The state is
 * reduced to one name, from which the body is chosen. Opening the workspace refreshes that state
 * first and starts the agent only if the fresh answer calls for it.
 */
import { useEffect, useEffectEvent, useState } from 'react';
import { Button } from '@/kit/controls/Button';
import { EmptyState } from '@/kit/status/EmptyState';
import { Spinner } from '@/kit/status/Loading';
import { QelRuntimeInstallPanel } from '../install/QelRuntimeInstallPanel';
import { QelRuntimeUpdateBanner } from '../install/QelRuntimeUpdateBanner';
import { AgentFrame } from '../page/AgentFrame';
import { claimCanvas } from '../page/requests';
import { QelPluginManagerPanel } from '../plugins/QelPluginManagerPanel';
import { useAgentRuntime } from '../runtime/useAgentRuntime';
import { useSettingsChanged } from '../runtime/useSettingsChanged';
import { selectWorkspaceBody } from '../runtime/viewState';
import { QelFailurePanel } from './QelFailurePanel';
import { QelIncompatiblePanel } from './QelIncompatiblePanel';
import { QelLogsPanel } from './QelLogsPanel';
import { QelWorkspaceToolbar } from './QelWorkspaceToolbar';
import { useQelWorkspaceActions } from './useQelWorkspaceActions';
import styles from './workspace.module.css';

interface QelWorkspaceProps {
  /**
   * Not the same as mounted: the component lives on behind a closed drawer, and only a change to
   * true refreshes and wakes the agent.
   */
  isOpen: boolean;
  isFullscreen: boolean;
  onFullscreen(): void;
  onBack(): void;
  /** The agent's own sidebar needs room. */
  onSidebarOpenChange(isOpen: boolean): void;
}

function Waiting({ text }: { text: string }) {
  return (
    <div className={styles.body} role="status">
      <Spinner size={24} />
      {text}
    </div>
  );
}

export function QelWorkspace(props: QelWorkspaceProps) {
  const { isOpen, isFullscreen, onFullscreen, onBack, onSidebarOpenChange } = props;
  const runtime = useAgentRuntime();
  const { state, installing, request } = runtime;
  const [areLogsOpen, setLogsOpen] = useState(false);
  const [arePluginsOpen, setPluginsOpen] = useState(false);
  // A reset may be asked for from the plugin panel, so the actions need a way to close it.
  const actions = useQelWorkspaceActions(runtime, { closePlugins: () => setPluginsOpen(false) });
  // Only a ready agent runs with settings that can fall behind; in other phases null takes the
  // place of the fingerprint.
  const isOutdated = useSettingsChanged(state.phase === 'ready' ? state.configFingerprint : null);

  /** The agent starts by itself when its workspace opens, not when it was stopped there. */
  const wake = useEffectEvent(async () => {
    // Decides by what `refresh` returns, since `state` in this closure is still that of an earlier
    // render. A failed agent is left alone, so opening the workspace doesn't repeat a failing
    // start.
    const { runtimeInstalled, phase } = await runtime.refresh();
    if (runtimeInstalled && phase === 'stopped') await runtime.start();
  });
  // `wake` is an effect event and sees the newest runtime without being a dependency. With the
  // runtime as a dependency, a stop could run this again and start the agent at once.
  useEffect(() => {
    if (!isOpen) return;
    claimCanvas();
    void wake();
  }, [isOpen]);

  const incompatible = state.incompatiblePlugins.length > 0 && !actions.ignoreIncompatible;
  // A start or restart that was asked for here counts as starting even while `phase` still has its
  // old value.
  const body = selectWorkspaceBody({
    ...state,
    installing,
    incompatible,
    isStarting: request === 'start' || request === 'restart',
  });
  const toggleLogs = () => setLogsOpen(!areLogsOpen);

  // For the install panel, once the runtime is there. The refresh brings the state up to date, and
  // the start doesn't wait for its answer.
  function startInstalled() {
    void runtime.refresh();
    void runtime.start();
  }

  function renderBody() {
    // Must come before the switch: until the runtime is known, an install or idle page could flash
    // up for an agent that is in fact running.
    if (!runtime.isKnown) return <Waiting text="正在打开 TavrelAgent…" />;
    // Used by two cases: a failed phase, and an idle agent with a stored failure, such as a
    // request that the host refused.
    const failure = (
      <QelFailurePanel runtime={runtime} actions={actions} areLogsOpen={areLogsOpen} onLogs={toggleLogs} />
    );
    switch (body) {
      case 'not-installed':
      case 'downloading':
        return (
          <QelRuntimeInstallPanel
            installing={installing}
            onInstalled={startInstalled}
            onShowLogs={() => setLogsOpen(true)}
            onLater={onBack}
          />
        );
      case 'incompatible':
        return <QelIncompatiblePanel runtime={runtime} actions={actions} />;
      case 'webview':
        return (
          state.url && (
            <AgentFrame
              url={state.url}
              isRestarting={request === 'restart'}
              actions={{
                back: onBack,
                fullscreen: onFullscreen,
                plugins: () => setPluginsOpen(true),
                // A request from the agent's page has no button that could be disabled, so the
                // guard is here: during a reset or another request it is dropped.
                restart: () => actions.isBusy || runtime.restart(),
                logs: toggleLogs,
                'sidebar-open': () => onSidebarOpenChange(true),
                'sidebar-close': () => onSidebarOpenChange(false),
              }}
            />
          )
        );
      case 'failed':
        return failure;
      case 'starting':
        return <Waiting text="正在启动 TavrelAgent…" />;
      case 'idle':
        if (runtime.failure) return failure;
        return (
          <div className={styles.body}>
            <EmptyState
              title="TavrelAgent 未运行"
              hint="会话和设置都已保留。"
              actions={<Button onClick={runtime.start}>启动TavrelAgent</Button>}
            />
          </div>
        );
    }
  }

  // The log and plugin panels stand outside the body, so they stay open when it changes, for
  // instance from the frame to a failure.
  return (
    <div className={styles.workspace}>
      <QelWorkspaceToolbar
        runtime={runtime}
        actions={actions}
        isFullscreen={isFullscreen}
        areLogsOpen={areLogsOpen}
        onBack={onBack}
        onFullscreen={onFullscreen}
        hasWarning={body === 'incompatible'}
        onPlugins={() => setPluginsOpen(true)}
        onLogs={toggleLogs}
      />
      <QelRuntimeUpdateBanner
        active={isOpen && state.runtimeInstalled && state.phase === 'ready'}
        installing={installing}
        onRestart={runtime.restart}
      />
      {isOutdated && (
        <div className={styles.banner} role="status">
          <span>设置已更改，重启 TavrelAgent 后生效</span>
          <Button size="sm" disabled={actions.isBusy} onClick={runtime.restart}>
            立即重启
          </Button>
        </div>
      )}
      {renderBody()}
      {areLogsOpen && <QelLogsPanel onClose={() => setLogsOpen(false)} />}
      {arePluginsOpen && (
        <QelPluginManagerPanel
          onClose={() => setPluginsOpen(false)}
          onRestart={runtime.restart}
          onReset={actions.handleResetHomeFromPluginPanel}
        />
      )}
    </div>
  );
}
