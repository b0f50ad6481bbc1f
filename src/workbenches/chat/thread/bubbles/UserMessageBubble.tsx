import { Paperclip, Pencil, Trash2 } from 'lucide-react';
import { useState } from 'react';
import { drafts } from '@/kit/drafts';
import type { ChatMessage } from '@/storage/conversations/records';
import { attachmentOpener } from '../../conversation/attachments/openChatAttachment';
import { resendMessage } from '../../conversation/messageActions';
import { messageKey, rewordingOf } from '../../conversation/messageText';
import { ActionButton } from '../actions/ActionButton';
import { CopyIconButton } from '../actions/CopyIconButton';
import { copyText } from '../actions/useCopyButton';
import { ChatMarkdown } from '../markdown/ChatMarkdown';
import { AttachedPicture } from '../pieces/AttachedPicture';
import { attachmentLine, attachmentsOf, isPicture } from '../pieces/attachments';
import { MessageMeta } from '../pieces/MessageMeta';
import styles from './bubbles.module.css';
import { MessageEditor } from './MessageEditor';
import { useExit } from './useExit';

/** A question of the user. */
export function UserMessageBubble({ message }: { message: ChatMessage }) {
  const [isEditing, setEditing] = useState(false);
  const key = messageKey(message);
  const draft = rewordingOf(key);
  const { ref, exit } = useExit(key);
  const { content } = message;
  const attachments = attachmentsOf(message);
  const pictures = attachments.filter(isPicture);
  const files = attachments.filter(attachment => !isPicture(attachment));
  function endEditing() {
    setEditing(false);
    // The bubble takes the focus, or the next keys would go to the canvas.
    ref.current?.focus({ preventScroll: true });
  }
  async function resend(text: string) {
    if (!(await resendMessage(key, text))) return;
    drafts.remove(draft);
    endEditing();
  }
  return (
    <article ref={ref} className={styles.message} data-role="user" tabIndex={-1}>
      <MessageMeta message={message} />
      {pictures.length > 0 && (
        <div className={styles.pictures}>
          {pictures.map((attachment, place) => (
            <AttachedPicture key={place} attachment={attachment} />
          ))}
        </div>
      )}
      {isEditing ? (
        <MessageEditor
          place={draft}
          text={content}
          mayBeEmpty={attachments.length > 0}
          onSend={resend}
          onCancel={endEditing}
        />
      ) : (
        content && (
          <div className={styles.bubble}>
            <ChatMarkdown content={content} isUser />
          </div>
        )
      )}
      {files.map((attachment, place) => {
        const open = attachmentOpener(attachment);
        return (
          <button
            key={place}
            type="button"
            className={styles.file}
            title={open ? attachment.name : '仅发送了文件名'}
            disabled={!open}
            onClick={open}
          >
            <Paperclip size={12} aria-hidden /> {attachmentLine(attachment)}
          </button>
        );
      })}
      {!isEditing && (
        <div className={styles.actions}>
          <CopyIconButton
            onCopy={() => copyText([content, ...files.map(attachmentLine)].filter(Boolean).join('\n\n'))}
          />
          <ActionButton label="编辑重发" onClick={() => setEditing(true)}>
            <Pencil size={14} />
          </ActionButton>
          <ActionButton label="删除" onClick={exit}>
            <Trash2 size={14} />
          </ActionButton>
        </div>
      )}
    </article>
  );
}
