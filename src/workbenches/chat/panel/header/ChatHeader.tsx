import { Ellipsis, X } from 'lucide-react';
import { useState } from 'react';
import { IconButton } from '@/kit/controls/IconButton';
import { closeSideDrawer } from '@/kit/drawers/openDrawer';
import type { ChatAssistant } from '@/storage/conversations/records';
import { upsertAssistant } from '../../conversation/assistants';
import { useChatModel } from '../../conversation/chatModel';
import { type ChatState, useChatController } from '../../conversation/chatStore';
import { AssistantIcon } from '../../thread/AssistantIcon';
import { AssistantEditorDialog } from '../assistants/AssistantEditorDialog';
import { chatDrawerId } from '../chatDrawer';
import { AssistantPopover } from './AssistantPopover';
import { ChatMorePopover } from './ChatMorePopover';
import { ConversationPopover } from './ConversationPopover';
import { HeaderMenu } from './HeaderMenu';
import styles from './header.module.css';
import { ModelPopover } from './ModelPopover';

const titleOf = ({ conversations, currentConversationId }: ChatState) =>
  conversations.find(({ id }) => id === currentConversationId)?.title || '新对话';

/** The chat's header: the assistant, the conversation, the model and its parameters. */
export function ChatHeader() {
  const assistant = useChatController(state => state.currentAssistant);
  const customAssistants = useChatController(state => state.customAssistants);
  const title = useChatController(titleOf);
  const { models, currentModel } = useChatModel();
  const [edited, setEdited] = useState<ChatAssistant>();
  const modelName = models.find(({ id }) => id === currentModel)?.name ?? '选择模型';
  return (
    <header className={styles.header}>
      <HeaderMenu
        label="选择助手"
        title={`助手：${assistant?.name ?? '无助手'}`}
        className={styles.assistant}
        face={<AssistantIcon icon={assistant?.icon ?? ''} />}
      >
        {anchor => <AssistantPopover {...anchor} onEdit={setEdited} />}
      </HeaderMenu>
      <HeaderMenu label="会话列表" title={title} className={styles.title} face={<span>{title}</span>}>
        {anchor => <ConversationPopover {...anchor} />}
      </HeaderMenu>
      <HeaderMenu
        label="选择模型"
        title={`模型：${modelName}`}
        className={styles.model}
        face={<span>{modelName}</span>}
      >
        {anchor => <ModelPopover {...anchor} />}
      </HeaderMenu>
      <HeaderMenu label="更多" title="对话参数与工具" face={<Ellipsis size={16} />}>
        {anchor => <ChatMorePopover {...anchor} />}
      </HeaderMenu>
      <IconButton label="关闭" onClick={() => closeSideDrawer(chatDrawerId)}>
        <X size={16} />
      </IconButton>
      {edited && (
        <AssistantEditorDialog
          assistant={edited}
          isNew={edited.id.startsWith('custom-') && !customAssistants.some(({ id }) => id === edited.id)}
          onSave={upsertAssistant}
          onClose={() => setEdited(undefined)}
        />
      )}
    </header>
  );
}
