/*
 * Warns of plugins that don't fit the agent's version and lets the user remove them or go on
 * regardless. The wording depends on how many there are and on whether the agent has already
 * failed. Both buttons act through the workspace actions, where the choice to ignore is kept as
 * well.
 */
import { Button } from '@/kit/controls/Button';
import type { AgentRuntime } from '../runtime/useAgentRuntime';
import type { WorkspaceActions } from './useQelWorkspaceActions';
import styles from './workspace.module.css';

interface QelIncompatiblePanelProps {
  runtime: AgentRuntime;
  actions: WorkspaceActions;
}

export function QelIncompatiblePanel({ runtime, actions }: QelIncompatiblePanelProps) {
  const { incompatiblePlugins: plugins, phase } = runtime.state;
  // `removing` ends before the restart that follows a removal; the runtime's own request keeps the
  // buttons busy from then on.
  const isBusy = actions.removing || runtime.request !== undefined;
  // With three plugins `others` holds two and the heading gives the count; with one it is empty
  // and the heading names the plugin.
  const [first, ...others] = plugins;
  const hasFailed = phase === 'failed';
  return (
    <div className={styles.body} role="alert">
      <h3>
        {others.length === 0 ? `插件 ${first?.id} ` : `${plugins.length} 个插件`}与当前TavrelAgent 版本不兼容
      </h3>
      <p>
        {hasFailed
          ? 'TavrelAgent 因此启动失败；移除后才能重新启动。'
          : `${others.length === 0 ? '它' : '它们'}要用的模块在这一版TavrelAgent 里已经不存在，继续打开会让TavrelAgent 界面整个加载失败。`}
      </p>
      <ul className={styles.plugins}>
        {plugins.map(({ id, reason, missing }) => (
          <li key={id}>
            <strong>{id}</strong>
            <span>{reason || `缺少 ${missing.join('、')}`}</span>
          </li>
        ))}
      </ul>
      <div className={styles.buttons}>
        <Button loading={isBusy} onClick={actions.handleRemoveIncompatible}>
          移除并重启
        </Button>
        <Button variant="secondary" disabled={isBusy} onClick={actions.handleIgnoreIncompatible}>
          {hasFailed ? '查看错误' : '仍然打开'}
        </Button>
      </div>
    </div>
  );
}
