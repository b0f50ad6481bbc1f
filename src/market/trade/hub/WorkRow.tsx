import type { ReactNode } from 'react';
import { HubRow } from '@/account/hub/widgets/HubRow';
import { sendWindowEvent } from '@/common/windowEvents';
import { Badge, type BadgeStatus } from '@/kit/status/Badge';
import { CoverMedia } from '../../plaza/media/CoverMedia';
import type { WorkFields } from '../../records';
import styles from './hub.module.css';

export const openWork = (work: string): void => sendWindowEvent('orvex_open_prompt_plaza', { work });

interface WorkRowProps {
  work: WorkFields;
  /** Stands in the cover's place. */
  icon?: ReactNode;
  urgent?: boolean;
  /** The work can't be looked at. */
  isClosed?: boolean;
  status?: { label: string; tone: BadgeStatus };
  /** Below the title. */
  children: ReactNode;
  actions?: ReactNode;
}

/** A row about one work, which opens the work. */
export function WorkRow({ work, icon, urgent, isClosed, status, children, actions }: WorkRowProps) {
  const { template_id: id, title = '作品信息暂不可用', mode, cover_url: cover } = work;
  return (
    <HubRow
      urgent={urgent}
      onOpen={isClosed ? undefined : () => openWork(id)}
      openLabel={`查看作品详情：${title}`}
    >
      <span className={styles.cover}>
        {icon ?? (
          <CoverMedia
            mode={!mode || mode === 'prompt' ? 'image' : mode}
            src={mode === 'video' ? undefined : cover}
            poster={cover}
            alt=""
            compact
          />
        )}
      </span>
      <span className={styles.work}>
        <strong>{title}</strong>
        <span className={styles.line}>{children}</span>
      </span>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: it only keeps its buttons' clicks from the row. */}
      {/* biome-ignore lint/a11y/useKeyWithClickEvents: the row hears its own keys only. */}
      <span className={styles.actions} onClick={event => event.stopPropagation()}>
        {status && (
          <Badge tone="status" status={status.tone}>
            {status.label}
          </Badge>
        )}
        {actions}
      </span>
    </HubRow>
  );
}
