/*
 * Shows a depth film in the making with its progress and a cancel button, or else the stored error
 * or a note that the work was interrupted. The shared job store decides between them: if it holds
 * no job for this node in the open project, the node's own record is read instead.
 */
import { Film, RotateCw, Trash2, X } from 'lucide-react';
import { useStore } from 'zustand';
import { onDeleteNodes } from '@/canvas/model/commands/deleteNodes';
import { useIsReadonly } from '@/canvas/model/hooks';
import type { NodeView } from '@/canvas/nodes/registry/records';
import { Button } from '@/kit/controls/Button';
import { ProgressBar } from '@/kit/status/ProgressBar';
import { currentProject } from '@/projects/open/openProject';
import { type DepthVideoJob, depthVideoJob, retryDepthVideo } from '../depthVideoJobs';
import { describeDepthProgress, readDepthVideo } from '../records';
import styles from './depthVideo.module.css';

/**
 * The view of the `models` phase already has a percentage and a label. In any other phase the
 * label is worded from the job's progress.
 */
function shownProgress({ phase }: DepthVideoJob) {
  if (phase.kind === 'models') return phase.view;
  return { percent: phase.progress.percent, label: describeDepthProgress(phase.progress) };
}

/** The body of a node whose depth film is being made or has failed. */
export function DepthVideoNodeBody({ node: { id, data } }: { node: NodeView }) {
  // The project is compared too, so that a job from another project doesn't appear on a node that
  // has the same id.
  const job = useStore(depthVideoJob, ({ job }) =>
    job?.nodeId === id && job.projectId === currentProject()?.id ? job : undefined,
  );
  const isReadonly = useIsReadonly();
  // A malformed record reads as one without an error, so the node then counts as interrupted.
  const error = readDepthVideo(data.depthVideo)?.error;
  // Cancelling a running job and deleting a failed one both remove the node.
  const remove = () => void onDeleteNodes([id]);
  const progress = job && shownProgress(job);
  return (
    <div className={styles.body}>
      <Film size={24} aria-hidden />
      <strong>黑白深度视频</strong>
      {progress ? (
        <>
          <ProgressBar size="sm" value={progress.percent} className={styles.progress} />
          <p className={styles.label}>
            <span className="cx-cut">{progress.label}</span>
            {progress.percent}%
          </p>
          <Button size="sm" variant="secondary" className="nodrag" iconLeft={<X />} onClick={remove}>
            取消
          </Button>
        </>
      ) : (
        <>
          <p data-failed={Boolean(error) || undefined}>{error ? `生成失败：${error}` : '已中断'}</p>
          {!isReadonly && (
            <div className={`nodrag ${styles.actions}`}>
              <Button
                size="sm"
                variant="secondary"
                iconLeft={<RotateCw />}
                onClick={() => retryDepthVideo(id)}
              >
                重试
              </Button>
              <Button size="sm" variant="ghost" iconLeft={<Trash2 />} onClick={remove}>
                删除
              </Button>
            </div>
          )}
        </>
      )}
    </div>
  );
}
