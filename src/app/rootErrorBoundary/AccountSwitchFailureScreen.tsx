import { UserRoundX } from 'lucide-react';
import { useState } from 'react';
import { Button } from '@/kit/controls/Button';
import { EmptyState } from '@/kit/status/EmptyState';
import styles from './recovery.module.css';

interface AccountSwitchFailureScreenProps {
  /** Goes on with the move of the account's local data where it stopped. */
  onRetry: () => Promise<unknown>;
  /** Brings the earlier account's data back. */
  onRollback: () => Promise<unknown>;
}

type Action = 'retry' | 'rollback';

/** Stands before the application while the local data belong half to one account and half to another. */
export function AccountSwitchFailureScreen({ onRetry, onRollback }: AccountSwitchFailureScreenProps) {
  const [running, setRunning] = useState<Action>();
  const run = async (action: Action, work: () => Promise<unknown>) => {
    setRunning(action);
    // Whether it helped shows in the state of the move, which the page's root reads again.
    await work().catch(() => {});
    setRunning(undefined);
  };
  const stateOf = (action: Action) => ({ loading: running === action, disabled: running !== undefined });
  return (
    <main className={styles.screen}>
      <EmptyState
        icon={<UserRoundX />}
        title="切换账号数据失败"
        hint="本机数据还没换完。重试会从中断处接着换；也可以回退到原账号的数据"
        actions={
          <>
            <Button variant="secondary" {...stateOf('rollback')} onClick={() => run('rollback', onRollback)}>
              回退到原账号
            </Button>
            <Button {...stateOf('retry')} onClick={() => run('retry', onRetry)}>
              重试
            </Button>
          </>
        }
      />
    </main>
  );
}
