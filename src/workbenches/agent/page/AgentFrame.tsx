import { CircleAlert } from 'lucide-react';
import { useEffect, useState } from 'react';
import { TutorialDialog } from '@/account/tutorials/TutorialDialog';
import type { QelHostAction } from '@/common/agent/page';
import { Button } from '@/kit/controls/Button';
import { EmptyState } from '@/kit/status/EmptyState';
import { Spinner } from '@/kit/status/Loading';
import { letDragsPass } from './letDragsPass';
import styles from './page.module.css';
import { useAgentPage } from './useAgentPage';

/** The agent's page can't lead the studio elsewhere, and opens no window by itself. */
const sandbox = 'allow-scripts allow-same-origin allow-forms allow-modals allow-downloads';

interface AgentFrameProps {
  url: string;
  /** The page is about to go. The runtime may take a while to end. */
  isRestarting: boolean;
  actions: Partial<Record<QelHostAction, () => void>>;
}

export function AgentFrame({ url, isRestarting, actions }: AgentFrameProps) {
  const [frame, setFrame] = useState<HTMLIFrameElement | null>(null);
  const [attempt, setAttempt] = useState(0);
  const { status, tutorials, areTutorialsOpen, closeTutorials } = useAgentPage({ frame, url, actions });
  useEffect(() => (frame ? letDragsPass(frame) : undefined), [frame]);
  return (
    <div className={styles.page}>
      <iframe
        key={attempt}
        ref={setFrame}
        title="TavrelAgent"
        src={url}
        sandbox={sandbox}
        allow="clipboard-write"
        referrerPolicy="no-referrer"
      />
      {(isRestarting || status !== 'ready') && (
        <div className={styles.cover}>
          {isRestarting || status === 'starting' ? (
            <>
              <Spinner size={24} />
              {isRestarting ? '正在重启 TavrelAgent…' : '正在打开 TavrelAgent…'}
            </>
          ) : (
            <EmptyState
              icon={<CircleAlert />}
              title="TavrelAgent 的页面没有响应"
              hint="会话已保留。如果重新打开无效，请重启 TavrelAgent。"
              actions={
                <>
                  <Button onClick={() => setAttempt(attempt + 1)}>重新打开</Button>
                  <Button variant="secondary" onClick={actions.restart}>
                    重启TavrelAgent
                  </Button>
                </>
              }
            />
          )}
        </div>
      )}
      <TutorialDialog title="教程" entries={tutorials} open={areTutorialsOpen} onClose={closeTutorials} />
    </div>
  );
}
