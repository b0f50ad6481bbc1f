/*
 * Runs the host's installation and turns its outcome into a failure text, or undefined for
 * success, so callers needn't catch anything from the host. Both kinds go through `install`, which
 * also signals the end; only the first installation is timed and tracked.
 */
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
    // An empty message falls back to the usual text, so a rejection always has something to show.
    if (answer && !answer.ok) return { failure: answer.message || usualFailure, code: 'INSTALL_REJECTED' };
    return {};
  } catch (error) {
    return { failure: errorMessage(error, usualFailure), code: 'INSTALL_THREW' };
  } finally {
    // Sent on success, rejection and exception alike, before the caller gets its answer.
    notifyQelRuntimeInstallSettled();
  }
}

export async function installFirstRuntime(): Promise<string | undefined> {
  const startedAt = Date.now();
  const { failure, code } = await install(undefined, '安装失败，请重试');
  // The status follows `code`, which is set on both failing paths.
  trackEvent('op.settle', {
    ...{ feature_key: 'assistant.qel', op: 'runtime_install', value: Date.now() - startedAt },
    ...{ status: code ? 'failed' : 'success', ...(code && { error_code: code }) },
  });
  return failure;
}

export const updateRuntime = async (): Promise<string | undefined> =>
  (await install({ force: true }, '更新失败，请重试')).failure;

export const cancelInstallation = (): void =>
  void agentHost()
    ?.cancelRuntimeInstall?.()
    .catch(() => {});
