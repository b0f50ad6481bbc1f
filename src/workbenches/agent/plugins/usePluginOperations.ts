import { useCallback, useEffect, useState } from 'react';
import { create } from 'zustand';
import { checkPluginTarget } from '@/common/agent/pluginTarget';
import type { PluginOpResult } from '@/common/agent/records';
import { agentHost } from '../runtime/useAgentRuntime';
import { cleanHostErrorMessage } from '../runtime/viewState';
import { describePluginOpResult, type ShownPluginResult } from './pluginResult';

const keptLines = 200;
const askEveryMs = 2000;

interface Operation {
  isRunning: boolean;
  isCancelled: boolean;
  lines: string[];
  result?: ShownPluginResult;
  refusal?: string;
}

const none: Operation = {
  isRunning: false,
  isCancelled: false,
  lines: [],
  result: undefined,
  refusal: undefined,
};

/** The one operation that runs. It goes on when the panel closes, and the next panel tells how it went. */
const useOperation = create<Operation>(() => none);
const { getState, setState } = useOperation;

function operationResult(
  kind: 'installPlugin' | 'uninstallPlugin',
  answer: PluginOpResult,
): ShownPluginResult {
  const { isCancelled } = getState();
  const shown = describePluginOpResult(answer, { cancelledByUser: isCancelled });
  if (kind === 'installPlugin' || isCancelled) return shown;
  if (shown.kind === 'ok') return { ...shown, message: '已移除。重启 TavrelAgent 后生效。' };
  return shown.kind === 'failed' ? { ...shown, message: '移除失败' } : shown;
}

async function run(kind: 'installPlugin' | 'uninstallPlugin', target: string): Promise<void> {
  const host = agentHost();
  setState({ ...none, isRunning: true });
  const stop = host?.onInstallProgress?.(line =>
    setState(({ lines }) => ({ lines: [...lines, line].slice(-keptLines) })),
  );
  try {
    const answer = await host?.[kind]?.(target);
    setState({ result: answer && operationResult(kind, answer) });
  } catch (error) {
    setState({ refusal: cleanHostErrorMessage(error) });
  } finally {
    stop?.();
    setState({ isRunning: false });
  }
}

/** The plugins that are installed, and the operation on them. */
export function usePluginOperations() {
  const { isRunning, lines, result, refusal } = useOperation();
  const [plugins, setPlugins] = useState<[name: string, version: string][]>();
  const [isHostBusy, setHostBusy] = useState(false);
  const isBusy = isRunning || isHostBusy;

  const refresh = useCallback(async () => {
    const host = agentHost();
    const [found, busy] = await Promise.all([host?.listPlugins?.(), host?.getPluginBusy?.()]).catch(() => []);
    setPlugins(Object.entries(found ?? {}));
    setHostBusy(busy === true);
  }, []);

  // biome-ignore lint/correctness/useExhaustiveDependencies: also when an operation has ended
  useEffect(() => void refresh(), [refresh, isRunning]);
  // A page that was loaded anew hears nothing of what it had begun before.
  useEffect(() => {
    if (!isHostBusy || isRunning) return;
    const timer = setInterval(refresh, askEveryMs);
    return () => clearInterval(timer);
  }, [isHostBusy, isRunning, refresh]);
  useEffect(
    () => () => {
      if (!getState().isRunning) setState(none);
    },
    [],
  );

  return {
    plugins,
    isBusy,
    lines,
    result,
    refusal,
    /** Answers whether the name could be one. */
    install(input: string): boolean {
      const checked = checkPluginTarget(input);
      if (checked.ok) void run('installPlugin', checked.target);
      else setState({ refusal: checked.reason });
      return checked.ok;
    },
    uninstall: (name: string) => void run('uninstallPlugin', name),
    cancel() {
      setState({ isCancelled: true });
      agentHost()
        ?.cancelPluginInstall?.()
        .catch(() => {});
    },
  };
}
