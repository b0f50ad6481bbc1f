import { useEffect, useEffectEvent, useState } from 'react';
import { errorMessage } from '@/common/errors';
import { trackEvent } from '@/platform/telemetry/trackEvent';
import { notifyQelRuntimeInstallSettled } from '../installSignal';
import { agentHost } from '../runtime/useAgentRuntime';

/** Installs the runtime, or a newer one beside it. Answers why that failed. */
async function install(
  options: { force?: boolean } | undefined,
  usualFailure: string,
): Promise<{ failure?: string; code?: 'INSTALL_REJECTED' | 'INSTALL_THREW' }> {
  try {
    const answer = await agentHost()?.installRuntime?.(options);
    if (answer && !answer.ok) return { failure: answer.message || usualFailure, code: 'INSTALL_REJECTED' };
    return {};
  } catch (error) {
    return { failure: errorMessage(error, usualFailure), code: 'INSTALL_THREW' };
  } finally {
    notifyQelRuntimeInstallSettled();
  }
}

async function installFirst(): Promise<string | undefined> {
  const startedAt = Date.now();
  const { failure, code } = await install(undefined, '安装失败，请重试');
  trackEvent('op.settle', {
    feature_key: 'assistant.qel',
    op: 'runtime_install',
    value: Date.now() - startedAt,
    status: code ? 'failed' : 'success',
    ...(code && { error_code: code }),
  });
  return failure;
}

const kinds = {
  first: installFirst,
  update: async () => (await install({ force: true }, '更新失败，请重试')).failure,
};

/** Installations, which go on when the view that began them closes with its project. */
const running: { [Kind in keyof typeof kinds]?: Promise<string | undefined> } = {};

/** An installation that this view begins, or finds under way. `onEnd` hears why it failed, if it did. */
export function useInstallation(kind: keyof typeof kinds, onEnd: (failure: string | undefined) => void) {
  const [work, setWork] = useState(() => running[kind]);
  const end = useEffectEvent(onEnd);
  useEffect(() => {
    let isOver = false;
    void work?.then(failure => {
      if (isOver) return;
      setWork(undefined);
      end(failure);
    });
    return () => {
      isOver = true;
    };
  }, [work]);
  return {
    isInstalling: work !== undefined,
    install() {
      running[kind] ??= kinds[kind]().finally(() => {
        running[kind] = undefined;
      });
      setWork(running[kind]);
    },
  };
}

export const cancelInstallation = (): void =>
  void agentHost()
    ?.cancelRuntimeInstall?.()
    .catch(() => {});
