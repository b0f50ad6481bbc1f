import type { IncompatiblePlugin } from '@/common/agent/records';
import type { QelAnswer } from '@/common/bridge/qelApi';
import { confirmDialog } from '@/kit/dialogs/confirmDialog';
import { toast } from '@/kit/dialogs/toast';
import { notifyQelRuntimeInstallSettled } from '../installSignal';
import { describePluginOpResult } from '../plugins/pluginResult';
import { agentHost } from './useAgentRuntime';
import { cleanHostErrorMessage } from './viewState';

const answerOf = <Payload extends object>(
  work: Promise<QelAnswer<Payload>> | undefined,
): Promise<QelAnswer<Payload>> =>
  (work ?? Promise.reject(new Error('网页版没有 TavrelAgent，请使用桌面版'))).catch(error => ({
    ok: false,
    message: cleanHostErrorMessage(error),
  }));

const confirmReset = () =>
  confirmDialog({
    title: '重置TavrelAgent 数据',
    confirmLabel: '备份并重置',
    cancelLabel: '取消',
    danger: true,
    message: [
      '会把TavrelAgent 的数据目录整个改名备份，然后重新启动。',
      '',
      '原目录会改名为同级的 home-backup-<时间戳>，不会删除任何东西——事后想找回旧内容就去那里。',
      '重置后当前的会话记录、已装插件、TavrelAgent 自己的设置都不再出现在TavrelAgent 里。',
      '运行时本体与运行日志不受影响。',
    ].join('\n'),
  });

/** Moves the agent's data aside if the user agrees. Answers whether the agent can start anew. */
export async function resetHome(onBegin: () => void): Promise<boolean> {
  if (!(await confirmReset())) return false;
  onBegin();
  const answer = await answerOf(agentHost()?.resetHome?.());
  if (!answer.ok) {
    toast.error(`重置失败：${answer.message}`);
    return false;
  }
  const { backupName } = answer;
  toast.success(
    backupName === null ? '没有可备份的数据，正在重新启动' : `已备份到 ${backupName}，正在重新启动`,
  );
  return true;
}

/** Answers whether the agent can start. */
export async function reinstallRuntime(): Promise<boolean> {
  const answer = await answerOf(agentHost()?.reinstallRuntime?.());
  notifyQelRuntimeInstallSettled();
  if (answer.ok) toast.success('运行时已重新安装，正在启动');
  else toast.error(`重新安装失败：${answer.message || '未知原因'}`);
  return answer.ok;
}

/** Answers whether all of them have gone. */
export async function removePlugins(plugins: readonly IncompatiblePlugin[]): Promise<boolean> {
  try {
    for (const { id } of plugins) {
      const result = await agentHost()?.uninstallPlugin?.(id);
      if (!result) return false;
      if (result.kind === 'ok') continue;
      const detail = result.kind === 'failed' ? result.detail?.trim() : undefined;
      toast.error(`移除 ${id} 失败：${detail?.slice(0, 200) || describePluginOpResult(result).message}`);
      return false;
    }
  } catch (error) {
    toast.error(`移除插件失败：${cleanHostErrorMessage(error)}`);
    return false;
  }
  toast.success('已移除，正在重启TavrelAgent');
  return true;
}
