import type { IncompatiblePlugin, QelState } from '@/common/agent/records';
import { Button } from '@/kit/controls/Button';
import styles from './workspace.module.css';

interface QelIncompatiblePanelProps {
  plugins: readonly IncompatiblePlugin[];
  phase: QelState['phase'];
  removing: boolean;
  dispatching: boolean;
  onRemove(): void;
  onIgnore(): void;
}

export function QelIncompatiblePanel(props: QelIncompatiblePanelProps) {
  const { plugins, phase, removing, dispatching, onRemove, onIgnore } = props;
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
        <Button loading={removing || dispatching} onClick={onRemove}>
          移除并重启
        </Button>
        <Button variant="secondary" disabled={removing || dispatching} onClick={onIgnore}>
          {hasFailed ? '查看错误' : '仍然打开'}
        </Button>
      </div>
    </div>
  );
}
