import { Trash2 } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { Button } from '@/kit/controls/Button';
import styles from './cards.module.css';

interface DeleteQuestionProps {
  question: string;
  onConfirm(): void;
  onCancel(): void;
}

/** Asks where something stands whether it shall go. */
export const DeleteQuestion = ({ question, onConfirm, onCancel }: DeleteQuestionProps) => (
  // biome-ignore lint/a11y/useSemanticElements: no form stands here
  <div
    role="group"
    aria-label={question}
    className={`cx-row cx-wrap cx-near ${styles.question}`}
    onKeyDown={event => {
      if (event.key !== 'Escape') return;
      // The window behind would close.
      event.stopPropagation();
      onCancel();
    }}
  >
    <span>{question}</span>
    <Button variant="ghost" size="sm" autoFocus onClick={onCancel}>
      取消
    </Button>
    <Button variant="danger" size="sm" onClick={onConfirm}>
      删除
    </Button>
  </div>
);

/** Some buttons with one more, "删除", which asks in their place. */
export function InlineDeleteConfirm({
  question,
  disabled,
  onConfirm,
  children,
}: {
  question: string;
  disabled?: boolean;
  onConfirm(): void;
  children?: ReactNode;
}) {
  const [isAsking, setAsking] = useState(false);
  if (!isAsking) {
    return (
      <>
        {children}
        <Button
          variant="ghost"
          size="sm"
          iconLeft={<Trash2 />}
          disabled={disabled}
          onClick={() => setAsking(true)}
        >
          删除
        </Button>
      </>
    );
  }
  return (
    <DeleteQuestion
      question={question}
      onCancel={() => setAsking(false)}
      onConfirm={() => {
        setAsking(false);
        onConfirm();
      }}
    />
  );
}
