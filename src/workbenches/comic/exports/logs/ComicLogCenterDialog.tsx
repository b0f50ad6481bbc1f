/*
 * Shows the log of the open comic, or the logs of all comics on the canvas, in one dialog. The
 * chosen scope decides which list `LogView` gets and whether the button for clearing is there.
 * Clearing goes through `patchComic` and empties the open comic's log alone.
 */
import { ScrollText } from 'lucide-react';
import { useState } from 'react';
import { Button } from '@/kit/controls/Button';
import { SegmentedControl } from '@/kit/controls/SegmentedControl';
import { Modal } from '@/kit/overlays/Modal';
import { EmptyState } from '@/kit/status/EmptyState';
import { useComic, useComicWorkbench } from '../../editor/comicState';
import { allComicLogs, type SourcedComicLog } from '../../project/allComicLogs';
import { patchComic } from '../../project/patch';
import type { ComicLogEntry, ComicLogLevel } from '../../records';
import styles from './logs.module.css';
import { logTime } from './logTime';

/**
 * Typed as a full `Record`, so a new level doesn't compile until it has a label here.
 */
const levelLabels: Record<ComicLogLevel, string> = {
  info: 'INFO',
  success: '成功',
  warn: '警告',
  error: '失败',
};

/**
 * Takes entries with or without a source. Those of the open comic have no `sourceTitle` and are
 * shown without one; in the joint list it tells the comics apart and is part of the React key
 * beside the entry's id.
 */
function LogView({ logs }: { logs: readonly (ComicLogEntry & Partial<SourcedComicLog>)[] }) {
  // One `now` serves all rows of a rendering, so they are judged by the same day even around
  // midnight.
  const now = new Date();
  if (logs.length === 0) return <EmptyState icon={<ScrollText />} title="还没有日志" />;
  return (
    <div className={styles.scroller}>
      <ol className={styles.logs}>
        {logs.map(({ id, ts, level, message, sourceTitle }) => (
          <li key={`${sourceTitle}/${id}`}>
            <time>{logTime(ts, now)}</time>
            <b data-level={level}>{levelLabels[level]}</b>
            <span>
              {sourceTitle && <small>{sourceTitle}</small>}
              {message}
            </span>
          </li>
        ))}
      </ol>
    </div>
  );
}

export function ComicLogCenterDialog({ onClose }: { onClose(): void }) {
  const { nodeId } = useComicWorkbench();
  const logs = useComic(comic => comic.logs);
  const title = useComic(({ meta }) => meta.title);
  const [scope, setScope] = useState<'own' | 'all'>('own');
  // The footer depends on the scope because clearing writes to `nodeId` only; beside the joint
  // list the button would promise more than it does.
  return (
    <Modal
      open
      scrimClosable
      width={760}
      height={560}
      title="任务日志中心"
      onClose={onClose}
      footer={
        scope === 'own' && (
          <Button
            variant="ghost"
            disabled={logs.length === 0}
            onClick={() => patchComic(nodeId, { logs: [] })}
          >
            清空日志
          </Button>
        )
      }
    >
      <div className={`cx-column ${styles.center}`}>
        <SegmentedControl
          aria-label="日志范围"
          size="sm"
          value={scope}
          options={[
            { value: 'own', label: title },
            { value: 'all', label: '画布上全部漫画' },
          ]}
          onChange={setScope}
        />
        <LogView logs={scope === 'own' ? logs : allComicLogs()} />
      </div>
    </Modal>
  );
}
