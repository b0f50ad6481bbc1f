import { useCallback, useEffect, useRef, useState } from 'react';
import { checkPluginTarget } from '@/common/agent/pluginTarget';
import { agentHost } from '../runtime/useAgentRuntime';
import { cleanHostErrorMessage } from '../runtime/viewState';
import { describePluginOpResult, type ShownPluginResult } from './pluginResult';

const keptLines = 200;

/** The plugins that are installed, and the one operation on them that may run, whoever has started it. */
export function usePluginOperations() {
  const [plugins, setPlugins] = useState<[name: string, version: string][]>();
  const [isBusy, setBusy] = useState(false);
  const [lines, setLines] = useState<string[]>([]);
  const [result, setResult] = useState<ShownPluginResult>();
  const [refusal, setRefusal] = useState<string>();
  const isCancelled = useRef(false);

  const refresh = useCallback(async () => {
    const host = agentHost();
    const [found, busy] = await Promise.all([host?.listPlugins?.(), host?.getPluginBusy?.()]).catch(() => []);
    setPlugins(Object.entries(found ?? {}));
    setBusy(busy === true);
  }, []);

  useEffect(() => {
    void refresh();
    return agentHost()?.onInstallProgress?.(line => setLines(known => [...known, line].slice(-keptLines)));
  }, [refresh]);

  async function run(operation: 'installPlugin' | 'uninstallPlugin', target: string) {
    isCancelled.current = false;
    setLines([]);
    setResult(undefined);
    setBusy(true);
    try {
      const answer = await agentHost()?.[operation]?.(target);
      const shown = answer && describePluginOpResult(answer, { cancelledByUser: isCancelled.current });
      const isRemoval = operation === 'uninstallPlugin';
      if (shown && isRemoval && shown.kind === 'ok') shown.message = '已移除。重启TavrelAgent 后生效。';
      if (shown && isRemoval && shown.kind === 'failed' && !isCancelled.current) shown.message = '移除失败';
      setResult(shown);
    } catch (error) {
      setRefusal(cleanHostErrorMessage(error));
    } finally {
      await refresh();
    }
  }

  return {
    ...{ plugins, isBusy, lines, result, refusal },
    /** Answers whether the name could be one. */
    install(input: string): boolean {
      const checked = checkPluginTarget(input);
      setRefusal(checked.ok ? undefined : checked.reason);
      if (checked.ok) void run('installPlugin', checked.target);
      return checked.ok;
    },
    uninstall(name: string) {
      setRefusal(undefined);
      void run('uninstallPlugin', name);
    },
    cancel() {
      isCancelled.current = true;
      agentHost()
        ?.cancelPluginInstall?.()
        .catch(() => {});
    },
  };
}
