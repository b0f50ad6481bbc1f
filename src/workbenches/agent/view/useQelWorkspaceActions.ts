/*
 * Holds the repairs for an agent that won't run, and the choice to ignore incompatible plugins.
 * `running` names the repair in progress and is cleared before the start or restart that follows;
 * from then on the runtime's request tells that something is under way.
 */
import { useState } from 'react';
import { reinstallRuntime, removePlugins, resetHome } from '../runtime/homeActions';
import type { AgentRuntime } from '../runtime/useAgentRuntime';

/** Actions that help when the agent doesn't run as it should. */
export function useQelWorkspaceActions(runtime: AgentRuntime, { closePlugins }: { closePlugins(): void }) {
  const { state, request, change, refresh, setFailure, setInstalling, start, restart } = runtime;
  // Kept while the agent is ready or failed; any other phase sets it back during render.
  const [ignoreIncompatible, setIgnore] = useState(false);
  const [running, setRunning] = useState<'reset' | 'reinstall' | 'remove'>();

  // The next start finds its own.
  if (ignoreIncompatible && state.phase !== 'ready' && state.phase !== 'failed') setIgnore(false);

  async function handleResetHome() {
    // The old failure is cleared in the callback, not on the click, so it stays visible if
    // `resetHome` answers false without calling it.
    const isReset = await resetHome(() => {
      setFailure(null);
      setRunning('reset');
    });
    setRunning(undefined);
    if (!isReset) return;
    closePlugins();
    // Drops the old process's address and error before the new start reports anything.
    change({ phase: 'stopped', url: null, port: null, error: null });
    await start();
  }

  return {
    ignoreIncompatible,
    isBusy: running === 'reset' || request !== undefined,
    resetting: running === 'reset',
    reinstalling: running === 'reinstall',
    removing: running === 'remove',
    handleIgnoreIncompatible: () => setIgnore(true),
    async handleRemoveIncompatible() {
      setRunning('remove');
      const areGone = await removePlugins(state.incompatiblePlugins);
      setRunning(undefined);
      if (areGone) await restart();
    },
    handleResetHome,
    // Closes the panel first, so it is gone even if the reset is then called off.
    handleResetHomeFromPluginPanel() {
      closePlugins();
      return handleResetHome();
    },
    async handleReinstallRuntime() {
      setFailure(null);
      setRunning('reinstall');
      const isDone = await reinstallRuntime();
      setRunning(undefined);
      // A failed reinstall starts nothing and clears the install progress.
      if (!isDone) return setInstalling(null);
      await refresh();
      await start();
    },
  };
}

export type WorkspaceActions = ReturnType<typeof useQelWorkspaceActions>;
