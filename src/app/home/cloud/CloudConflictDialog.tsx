/*
 * Asks the user how to settle a clash between a local and a cloud project, and hands the answer
 * back as a promise. The hook's decide stores the promise's resolver in a ref and the question in
 * state; the dialog renders that question, and its buttons answer through resolve. Closing the
 * dialog counts as cancelling.
 */
import { useEffect, useRef, useState } from 'react';
import { Button } from '@/kit/controls/Button';
import { GlobalModal } from '@/kit/dialogs/GlobalModal';
import type { CloudChoice, CloudConflictKind, Decide } from '@/projects/cloud/records';
import styles from './cloudProjects.module.css';

interface ChoiceRequest {
  kind: CloudConflictKind;
  name: string;
  /** The question stays while its dialog fades. */
  open: boolean;
}

const wording = {
  cloudExists: {
    title: '云端已有这个项目',
    message: (name: string) =>
      `云端已有「${name}」。覆盖前会先把云端版本备份到本机；另存为副本则把本机版本同步为一个新的云端项目。`,
    overwrite: '覆盖云端',
  },
  localExists: {
    title: '本机已有这个项目',
    message: (name: string) =>
      `本机已有「${name}」。覆盖会用云端版本替换本机版本，本机版本会先备份；另存为副本则两个版本都保留。`,
    overwrite: '覆盖本机',
  },
};

/** One question at a time: an earlier one, and one whose asker has gone, count as cancelled. */
export function useCloudChoice() {
  const [request, setRequest] = useState<ChoiceRequest>();
  const pending = useRef<(choice: CloudChoice) => void>(undefined);
  // Unmounting settles a question still open, as otherwise the code awaiting it would hang for
  // good.
  useEffect(() => () => pending.current?.('cancel'), []);

  const decide: Decide = (kind, name) =>
    new Promise(settle => {
      // The earlier promise must be settled before its resolver is overwritten, or nothing could
      // settle it any more. If it has been answered already, this call does nothing, because a
      // promise settles once.
      pending.current?.('cancel');
      pending.current = settle;
      setRequest({ kind, name, open: true });
    });
  function resolve(choice: CloudChoice) {
    pending.current?.(choice);
    // Only the open flag changes; kind and name stay, so the dialog keeps its text while it
    // closes.
    setRequest(asked => asked && { ...asked, open: false });
  }
  return { request, resolve, decide };
}

interface CloudConflictDialogProps {
  request: ChoiceRequest | undefined;
  resolve(choice: CloudChoice): void;
}

export function CloudConflictDialog({ request, resolve }: CloudConflictDialogProps) {
  if (!request) return null;
  const { title, message, overwrite } = wording[request.kind];
  return (
    <GlobalModal
      sub
      open={request.open}
      onClose={() => resolve('cancel')}
      title={title}
      width={420}
      footer={
        <>
          <Button variant="ghost" onClick={() => resolve('cancel')}>
            取消
          </Button>
          <Button variant="secondary" onClick={() => resolve('copy')}>
            另存为副本
          </Button>
          <Button variant="danger" onClick={() => resolve('overwrite')}>
            {overwrite}
          </Button>
        </>
      }
    >
      <p className={styles.message}>{message(request.name)}</p>
    </GlobalModal>
  );
}
