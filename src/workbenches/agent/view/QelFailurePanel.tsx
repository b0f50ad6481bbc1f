import { Button } from '@/kit/controls/Button';
import { classifyStartFailure } from '../runtime/viewState';
import styles from './workspace.module.css';

const asksForReinstall = /请重新安装|重新安装TavrelAgent 运行时/;

/** Short details are read at once; long ones are for whoever looks for the reason. */
const opensAtOnce = (detail: string) =>
  asksForReinstall.test(detail) || (detail.length <= 60 && !detail.includes('\n'));

interface QelFailurePanelProps {
  text: string | null;
  runtimeVersion: string | null;
  areLogsOpen: boolean;
  resetting: boolean;
  reinstalling: boolean;
  onRetry(): void;
  onLogs(): void;
  onReset(): void;
  onReinstall(): void;
}

export function QelFailurePanel({ text, runtimeVersion, ...props }: QelFailurePanelProps) {
  const { headline, detail } = classifyStartFailure(text);
  const { resetting, reinstalling } = props;
  return (
    <div className={styles.body} role="alert">
      <h3 className={styles.failure}>{headline}</h3>
      {detail && (
        <details key={detail} className={styles.details} open={opensAtOnce(detail)}>
          <summary>详情</summary>
          <pre>{detail}</pre>
        </details>
      )}
      <div className={styles.buttons}>
        <Button disabled={resetting} onClick={props.onRetry}>
          重试
        </Button>
        <Button variant="secondary" disabled={resetting} onClick={props.onLogs}>
          {props.areLogsOpen ? '收起日志' : '查看日志'}
        </Button>
        <Button variant="secondary" loading={resetting} onClick={props.onReset}>
          重置TavrelAgent 数据…
        </Button>
        {runtimeVersion !== 'dev' && (
          <Button variant="secondary" loading={reinstalling} disabled={resetting} onClick={props.onReinstall}>
            重新安装运行时
          </Button>
        )}
      </div>
    </div>
  );
}
