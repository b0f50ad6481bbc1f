import { Pencil, Trash2 } from 'lucide-react';
import { useState } from 'react';
import { IconButton } from '@/kit/controls/IconButton';
import { RenameField } from '@/kit/controls/RenameField';
import { deleteConversation, renameConversation } from '../../conversation/conversations';
import { DeleteDialog } from '../DeleteDialog';
import styles from '../popover.module.css';
import { highlightRanges } from './highlightRanges';
import type { ConversationHit } from './searchConversations';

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
        <RenameField
          aria-label="会话名称"
          name={title}
          onRename={typed => renameConversation(id, typed)}
          onClose={() => setRenaming(false)}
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
