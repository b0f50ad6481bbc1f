import type { ReactNode } from 'react';
import { Button } from '@/kit/controls/Button';
import { Modal } from '@/kit/overlays/Modal';

interface ToolboxDialogProps {
  title: string;
  submitLabel: string;
  /** Left out while there is nothing to submit. */
  onSubmit?: (() => void) | undefined;
  isSaving: boolean;
  onClose(): void;
  children: ReactNode;
}

/** The frame around a toolbox's form. It can't be left while that saves. */
export function ToolboxDialog({
  title,
  submitLabel,
  onSubmit,
  isSaving,
  onClose,
  children,
}: ToolboxDialogProps) {
  return (
    <Modal
      open
      title={title}
      width={480}
      initialFocus="input"
      onClose={() => !isSaving && onClose()}
      footer={
        <>
          <Button variant="secondary" disabled={isSaving} onClick={onClose}>
            取消
          </Button>
          <Button variant="primary" loading={isSaving} disabled={!onSubmit} onClick={onSubmit}>
            {submitLabel}
          </Button>
        </>
      }
    >
      {children}
    </Modal>
  );
}
