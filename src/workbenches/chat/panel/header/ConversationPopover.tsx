import { useDeferredValue, useEffect, useMemo, useState } from 'react';
import { groupByDay } from '@/common/groupByDay';
import { Button } from '@/kit/controls/Button';
import { SearchInput } from '@/kit/controls/SearchInput';
import { useChatController } from '../../conversation/chatStore';
import {
  belongsToAssistant,
  loadConversations,
  newConversation,
  switchConversation,
} from '../../conversation/conversations';
import { ChatPopover, type PopoverAnchor } from '../ChatPopover';
import styles from '../popover.module.css';
import { ConversationRow } from './ConversationRow';
import { searchConversations } from './searchConversations';

/** Why the list is shorter than the user expects. */
function ListingNotice({ isEmpty }: { isEmpty: boolean }) {
  const listing = useChatController(state => state.listing);
  if (listing === 'failed') {
    return (
      <p className={styles.none} role="alert">
        已保存的会话读取失败
        <Button size="sm" variant="ghost" onClick={() => void loadConversations()}>
          重试
        </Button>
      </p>
    );
  }
  if (listing === 'reading') return <p className={styles.none}>正在读取会话…</p>;
  return isEmpty && <p className={styles.none}>暂无会话</p>;
}

function Conversations({ onClose }: Pick<PopoverAnchor, 'onClose'>) {
  const [search, setSearch] = useState('');
  const assistant = useChatController(state => state.currentAssistant);
  const currentId = useChatController(state => state.currentConversationId);
  const conversations = useChatController(state => state.conversations);
  const wanted = useDeferredValue(search);
  useEffect(() => void loadConversations(), []);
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
        <ListingNotice isEmpty={days.length === 0} />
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
