/*
 * Lists the account's cloud projects in a dialog and downloads the ticked ones. Opening the dialog
 * fetches the list; the ticked ids then pick the entries that go to downloadProjects, which
 * reports back through the progress state. That state also serves as the busy flag which locks the
 * dialog. After a run the list is fetched anew, so the rows show the new state and the ticks are
 * gone.
 */
import { Cloud, CloudOff } from 'lucide-react';
import { useEffect, useState } from 'react';
import { createLog } from '@/common/log';
import { formatRelativeTime } from '@/common/relativeTime';
import { Button } from '@/kit/controls/Button';
import { Checkbox } from '@/kit/controls/Checkbox';
import { GlobalModal } from '@/kit/dialogs/GlobalModal';
import { Badge } from '@/kit/status/Badge';
import { EmptyState } from '@/kit/status/EmptyState';
import { Spinner } from '@/kit/status/Loading';
import { ProgressBar } from '@/kit/status/ProgressBar';
import type { ProjectSync } from '@/projects/cloud/projectSync';
import {
  type CloudProjectEntry,
  type Decide,
  failure,
  type ProjectStorageResult,
} from '@/projects/cloud/records';
import { ProjectCover } from '../projects/ProjectCover';
import styles from './cloudProjects.module.css';
import { codeText } from './codeTexts';
import { type DownloadProgress, downloadProjects, formatBodySize } from './downloads';

const log = createLog('CloudProjectsModal');

interface CloudProjectsModalProps {
  open: boolean;
  onClose(): void;
  decide: Decide;
  sync: Pick<ProjectSync, 'listCloud' | 'download'>;
}

/** The account's projects in the cloud, to be fetched to this device. */
export function CloudProjectsModal({ open, onClose, decide, sync }: CloudProjectsModalProps) {
  // Undefined means that the list is still loading; a failed answer is kept here too, as its code
  // is shown to the user.
  const [listed, setListed] = useState<ProjectStorageResult<CloudProjectEntry[]>>();
  const [selected, setSelected] = useState<readonly string[]>([]);
  const [progress, setProgress] = useState<DownloadProgress>();
  // The number itself means nothing: raising it changes the effect's dependencies and so starts
  // another fetch.
  const [loads, setLoads] = useState(0);
  const reload = () => setLoads(count => count + 1);
  const isBusy = progress !== undefined;

  // biome-ignore lint/correctness/useExhaustiveDependencies: `loads` asks for the list again.
  useEffect(() => {
    if (!open) return;
    // Each run of the effect has its own flag. Its cleanup lowers it, so a slow answer from before
    // a reload or a closing can't replace a newer list.
    let isCurrent = true;
    setListed(undefined);
    // The ticks refer to the list being thrown away, so they go with it.
    setSelected([]);
    sync
      .listCloud()
      .catch(error => {
        // A rejection becomes an ordinary failed result here, which leaves one path for errors:
        // body shows the text of the code and offers a retry.
        log.error('读取云端项目失败', error);
        return failure('LIST_ERROR');
      })
      .then(answer => isCurrent && setListed(answer));
    return () => {
      isCurrent = false;
    };
  }, [open, sync, loads]);

  async function download() {
    // Filtering the list, not the ids, gives downloadProjects whole entries in the order of the
    // list, whatever the order of ticking.
    const entries = listed?.ok ? listed.data.filter(({ id }) => selected.includes(id)) : [];
    await downloadProjects(entries, sync, decide, setProgress);
    // Clearing the progress ends the busy state; the reload then empties the selection through the
    // effect.
    setProgress(undefined);
    reload();
  }

  // The checks go from no answer to failed, empty and filled. The order matters, because data can
  // be read only once the answer is known to be ok.
  function body() {
    if (!listed) return <Spinner />;
    if (!listed.ok) {
      return (
        <EmptyState
          icon={<CloudOff />}
          title="读取云端项目失败"
          hint={`${codeText(listed.code)}，请稍后重试`}
          onRetry={reload}
        />
      );
    }
    if (listed.data.length === 0) {
      return (
        <EmptyState
          icon={<Cloud />}
          title="云端还没有项目"
          hint="在项目卡上选择同步到云端，或在网页版新建项目"
          actions={
            <Button variant="secondary" onClick={onClose}>
              去选择项目
            </Button>
          }
        />
      );
    }
    // Bound entries can't be ticked, and during a download no row can, so the selection stays as
    // it was when the run began.
    return (
      <ul className={styles.list}>
        {listed.data.map(entry => (
          <li key={entry.id}>
            <Checkbox
              checked={selected.includes(entry.id)}
              disabled={entry.bound || isBusy}
              onChange={isOn =>
                setSelected(isOn ? [...selected, entry.id] : selected.filter(id => id !== entry.id))
              }
              label={<CloudProject entry={entry} />}
            />
            <PlaceTag entry={entry} />
          </li>
        ))}
      </ul>
    );
  }

  // While a download runs, the dialog's own close request is ignored and the close button is
  // disabled, so the progress stays in view.
  return (
    <GlobalModal
      open={open}
      onClose={() => !isBusy && onClose()}
      title="云端项目"
      width={560}
      footer={
        <>
          <Button variant="ghost" disabled={isBusy} onClick={onClose}>
            关闭
          </Button>
          <Button disabled={selected.length === 0 || isBusy} loading={isBusy} onClick={download}>
            {selected.length > 0 ? `下载到本机 ${selected.length}` : '下载到本机'}
          </Button>
        </>
      }
    >
      <div className={styles.body}>{body()}</div>
      {progress && (
        <div role="status" className={`cx-note ${styles.progress}`}>
          {progress.text}
          <ProgressBar size="sm" value={progress.percent} />
        </div>
      )}
    </GlobalModal>
  );
}

function CloudProject({
  entry: { id, name, thumbnail, sizeBytes, updatedAt },
}: {
  entry: CloudProjectEntry;
}) {
  // A date that can't be parsed gives NaN, which falls back to 0, so the time formatter still gets
  // a number.
  return (
    <>
      <span className={styles.cover}>
        <ProjectCover projectId={id} thumbnail={thumbnail ?? undefined} />
      </span>
      <span className={styles.text}>
        <span title={name}>{name}</span>
        <small className="cx-note">
          {formatBodySize(sizeBytes)} · {formatRelativeTime(Date.parse(updatedAt) || 0, Date.now())}
        </small>
      </span>
    </>
  );
}

/**
 * The copy warning wins over a local id: an entry with both is shown as one that will arrive as a
 * copy.
 */
function PlaceTag({ entry: { copyOnly, localId, label } }: { entry: CloudProjectEntry }) {
  return (
    <Badge tone="status" status={copyOnly ? 'warn' : localId ? 'ok' : 'idle'}>
      {copyOnly ? '将下载为副本' : label}
    </Badge>
  );
}
