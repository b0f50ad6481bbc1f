/*
 * Asks whether to save and close, and holds itself busy while the caller does so. The caller owns
 * `show`; this component only knows whether a confirm is under way.
 */
import { useState } from 'react';
import { Button } from '@/kit/controls/Button';
import { Modal } from '@/kit/overlays/Modal';
import { zLayers } from '@/kit/zLayers';
import { currentProject } from '@/projects/open/openProject';
import styles from './closeConfirm.module.css';

interface CloseConfirmDialogProps {
  show: boolean;
  /** For "confirm" it settles when the project is saved. */
  onClose: (answer: 'cancel' | 'confirm') => unknown;
}

/** Asks before the window closes on an open project. */
export function CloseConfirmDialog({ show, onClose }: CloseConfirmDialogProps) {
  const [isSaving, setSaving] = useState(false);
  // Also serves the modal's own ways of closing, so none of them can answer "cancel" while the
  // save runs.
  const cancel = () => !isSaving && onClose('cancel');
  const confirm = async () => {
    setSaving(true);
    try {
      await onClose('confirm');
    } finally {
      // Runs on failure too. The guard keeps this component mounted, so a flag left at true would
      // disable both buttons the next time it asks.
      setSaving(false);
    }
  };
  return (
    <Modal
      open={show}
      onClose={cancel}
      title="确认关闭"
      width={380}
      // Above a question that is open already.
      zIndex={zLayers.BLOCKER + 40}
      initialFocus=".cx-btn-primary"
      footer={
        <>
          <Button variant="ghost" disabled={isSaving} onClick={cancel}>
            取消
          </Button>
          <Button disabled={isSaving} onClick={confirm}>
            {isSaving ? '保存中…' : '保存并关闭'}
          </Button>
        </>
      }
    >
      <p>确定要关闭应用吗？</p>
      {currentProject() && <p className={styles.note}>将先保存当前项目，再关闭应用</p>}
    </Modal>
  );
}
