import { Send, X } from 'lucide-react';
import { type KeyboardEvent, useEffect, useRef } from 'react';
import { TextArea } from '@/kit/controls/TextArea';
import { useDraft } from '@/kit/drafts';
import { isComposingKey } from '@/kit/keys';
import { ActionButton } from '../actions/ActionButton';
import styles from './bubbles.module.css';

interface MessageEditorProps {
  /** The place of the message's draft, which is kept until it is sent. */
  place: string;
  text: string;
  /** Whether the text may be empty, as the message has attachments. */
  mayBeEmpty: boolean;
  onSend(text: string): void;
  onCancel(): void;
}

/** Lets the user reword a question. */
export function MessageEditor({ place, text, mayBeEmpty, onSend, onCancel }: MessageEditorProps) {
  const [draft, setDraft, settle] = useDraft(place, text);
  const field = useRef<HTMLTextAreaElement>(null);
  const canSend = mayBeEmpty || draft.trim() !== '';
  const send = () => canSend && onSend(draft.trim());
  useEffect(() => {
    field.current?.focus();
    field.current?.setSelectionRange(text.length, text.length);
  }, [text]);
  function onKeyDown(event: KeyboardEvent) {
    if (isComposingKey(event)) return;
    const isSending = event.key === 'Enter' && !event.shiftKey;
    if (!isSending && event.key !== 'Escape') return;
    // The drawer would also react to Escape.
    event.stopPropagation();
    event.preventDefault();
    if (isSending) send();
    else onCancel();
  }
  return (
    <div className={styles.editor}>
      <TextArea ref={field} aria-label="编辑消息" value={draft} onChange={setDraft} onKeyDown={onKeyDown} />
      <ActionButton
        label="取消编辑"
        onClick={() => {
          settle();
          onCancel();
        }}
      >
        <X size={14} />
      </ActionButton>
      <ActionButton label="发送编辑" disabled={!canSend} onClick={send}>
        <Send size={14} />
      </ActionButton>
    </div>
  );
}
