import { Button } from '@/kit/controls/Button';
import { Modal } from '@/kit/overlays/Modal';

interface DeleteDialogProps {
  title: string;
  question: string;
  onDelete(): void;
  onClose(): void;
}

/** Asks whether to delete something. A popover under this dialog stays open. */
export function DeleteDialog({ title, question, onDelete, onClose }: DeleteDialogProps) {
  const footer = (
    <>
      <Button variant="secondary" onClick={onClose}>
        取消
      </Button>
      <Button
        variant="danger"
        onClick={() => {
          onDelete();
          onClose();
        }}
      >
        删除
      </Button>
    </>
  );
  return (
    <Modal open width={360} title={title} footer={footer} onClose={onClose}>
      {question}
    </Modal>
  );
}
