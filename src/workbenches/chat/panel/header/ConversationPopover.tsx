import { useDeferredValue, useMemo, useState } from 'react';
import { groupByDay } from '@/common/groupByDay';
import { Button } from '@/kit/controls/Button';
import { SearchInput } from '@/kit/controls/SearchInput';
import { useChatController } from '../../conversation/chatStore';
import { belongsToAssistant, newConversation, switchConversation } from '../../conversation/conversations';
import { ChatPopover, type PopoverAnchor } from '../ChatPopover';
import styles from '../popover.module.css';
import { ConversationRow } from './ConversationRow';
import { searchConversations } from './searchConversations';

function Conversations({ onClose }: Pick<PopoverAnchor, 'onClose'>) {
  const [search, setSearch] = useState('');
  const assistant = useChatController(state => state.currentAssistant);
  const currentId = useChatController(state => state.currentConversationId);
  const conversations = useChatController(state => state.conversations);
  const wanted = useDeferredValue(search);
  const days = useMemo(() => {
    const shown = conversations.filter(conversation => belongsToAssistant(conversation, assistant));
    return groupByDay(searchConversations(shown, wanted));
  }, [conversations, assistant, wanted]);
  return (
    <>
      <div className={styles.search}>
        <SearchInput
          autoFocus
          size="sm"
          placeholder="搜索标题 + 内容…"
          value={search}
          onChange={setSearch}
          onEscape={onClose}
        />
        <Button
          size="sm"
          onClick={() => {
            newConversation();
            onClose();
          }}
        >
          + 新对话
        </Button>
      </div>
      <div className={styles.list}>
        {days.length === 0 && <p className={styles.none}>暂无会话</p>}
        {days.map(({ bucket, items }) => (
          <section key={bucket} aria-label={bucket}>
            <h3>{bucket}</h3>
            {items.map(hit => (
              <ConversationRow
                key={hit.conversation.id}
                hit={hit}
                isCurrent={hit.conversation.id === currentId}
                onChoose={() => {
                  switchConversation(hit.conversation);
                  onClose();
                }}
              />
            ))}
          </section>
        ))}
      </div>
      <footer>按当前助手过滤 · 切换前自动保存 · 命中高亮</footer>
    </>
  );
}

export const ConversationPopover = (anchor: PopoverAnchor) => (
  <ChatPopover {...anchor} label="会话列表">
    <Conversations onClose={anchor.onClose} />
  </ChatPopover>
);
