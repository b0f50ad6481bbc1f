/*
 * Collects a target canvas, hands it to `onPick` and waits for the result. With a project open the
 * target is fixed; otherwise `ProjectPicker` supplies it, and confirming stays disabled until
 * there is a choice. A success ends in `onCancel`, so the parent removes the dialog as it does
 * after a cancel, while a failure leaves it open with a message and the choice intact.
 */
import { type ReactNode, useState } from 'react';
import { errorMessage } from '@/common/errors';
import { Button } from '@/kit/controls/Button';
import { Modal } from '@/kit/overlays/Modal';
import { Banner } from '@/kit/status/Banner';
import { currentProject } from '@/projects/open/openProject';
import type { PlazaTarget } from '../plaza/plazaTarget';
import { type ProjectChoice, ProjectPicker } from './ProjectPicker';
import styles from './using.module.css';

interface TargetDialogProps {
  title?: string;
  subtitle?: string;
  /** The fields that are to be filled in. */
  children?: ReactNode;
  onCancel(): void;
  /** The dialog closes when it has succeeded. */
  onPick(target: PlazaTarget): Promise<void>;
}

/** Asks onto which canvas something goes: the open one, or that of a project to open. */
export function TargetDialog({
  title = '填入画布',
  subtitle = '将把内容填进所选画布',
  children,
  onCancel,
  onPick,
}: TargetDialogProps) {
  // Passed as an initializer, so it is read once on mounting and the dialog doesn't switch between
  // the fixed target and the picker while open.
  const [current] = useState(currentProject);
  const [choice, setChoice] = useState<ProjectChoice>();
  // Blocks a second confirm, the cancel button and the closing of the dialog until `onPick`
  // settles.
  const [isBusy, setBusy] = useState(false);
  const [error, setError] = useState<string>();
  const target: PlazaTarget | undefined = current ? { kind: 'current' } : choice;

  async function confirm() {
    if (!target || isBusy) return;
    setBusy(true);
    setError(undefined);
    try {
      await onPick(target);
      onCancel();
    } catch (failure) {
      setError(errorMessage(failure, '填入失败，请稍后重试'));
      // Reset only on failure: after a success the parent is expected to remove the dialog.
      setBusy(false);
    }
  }

  return (
    <Modal
      open
      sub
      width={460}
      onClose={() => isBusy || onCancel()}
      title={title}
      footer={
        <>
          <Button variant="secondary" disabled={isBusy} onClick={onCancel}>
            取消
          </Button>
          <Button disabled={!target} loading={isBusy} onClick={confirm}>
            {isBusy ? '填入中…' : '填入并打开'}
          </Button>
        </>
      }
    >
      <div className={styles.form}>
        <p className="cx-note">{subtitle}</p>
        {children}
        <h3>目标画布</h3>
        {current ? (
          <p className={styles.current}>
            {current.name} · 当前画布<small>{current.nodeCount} 节点</small>
          </p>
        ) : (
          <ProjectPicker value={choice} onChange={setChoice} />
        )}
        <p className="cx-note">{current ? '将填入当前打开的画布。' : '填入后会直接打开该项目。'}</p>
        {error && <Banner variant="err">{error}</Banner>}
      </div>
    </Modal>
  );
}
