import { Pencil, Trash2 } from 'lucide-react';
import { useRef, useState } from 'react';
import { IconButton } from '@/kit/controls/IconButton';
import { TextField } from '@/kit/controls/TextField';
import { isComposingKey } from '@/kit/keys';
import { usePopoverStack } from '@/kit/overlays/overlayStack';
import { deleteConversation, renameConversation } from '../../conversation/conversations';
import { DeleteDialog } from '../DeleteDialog';
import styles from '../popover.module.css';
import { highlightRanges } from './highlightRanges';
import type { ConversationHit } from './searchConversations';

interface TitleFieldProps {
  title: string;
  onRename(title: string): void;
  onEnd(): void;
}

/** A field for the title. Enter and leaving the field keep the text, Escape drops it. */
function TitleField({ title, onRename, onEnd }: TitleFieldProps) {
  const [text, setText] = useState(title);
  const isOver = useRef(false);
  function end(isKept: boolean) {
    // Removing the field triggers its blur event once more.
    if (isOver.current) return;
    isOver.current = true;
    const typed = text.trim();
    if (isKept && typed && typed !== title) onRename(typed);
    onEnd();
  }
  // Registered as a popover of its own, or Escape would close the one around the field.
  usePopoverStack(true, () => end(false));
  return (
    <TextField
      autoFocus
      aria-label="会话名称"
      value={text}
      onChange={setText}
      onFocus={({ target }) => target.select()}
      onBlur={() => end(true)}
      onKeyDown={event => event.key === 'Enter' && !isComposingKey(event) && end(true)}
    />
  );
}

interface ConversationRowProps {
  hit: ConversationHit;
  isCurrent: boolean;
  onChoose(): void;
}

export function ConversationRow({ hit, isCurrent, onChoose }: ConversationRowProps) {
  const { id, title } = hit.conversation;
  const [isRenaming, setRenaming] = useState(false);
  const [isDeleting, setDeleting] = useState(false);
  return (
    <div className={styles.row}>
      {isRenaming ? (
        <TitleField
          title={title}
          onRename={typed => renameConversation(id, typed)}
          onEnd={() => setRenaming(false)}
        />
      ) : (
        <>
          <button type="button" aria-current={isCurrent} title={title} onClick={onChoose}>
            <span>{highlightRanges(title, hit.ranges)}</span>
          </button>
          <IconButton size="sm" label="重命名会话" title="重命名会话" onClick={() => setRenaming(true)}>
            <Pencil size={12} />
          </IconButton>
          <IconButton size="sm" label="删除会话" title="删除会话" onClick={() => setDeleting(true)}>
            <Trash2 size={12} />
          </IconButton>
        </>
      )}
      {isDeleting && (
        <DeleteDialog
          title="删除会话"
          question={`确定要删除「${title}」吗？删除后无法恢复。`}
          onDelete={() => void deleteConversation(id)}
          onClose={() => setDeleting(false)}
        />
      )}
    </div>
  );
}
