import { useDeferredValue, useEffect, useMemo, useState } from 'react';
import { groupByDay } from '@/common/groupByDay';
import { Button } from '@/kit/controls/Button';
import { SearchInput } from '@/kit/controls/SearchInput';
import { toast } from '@/kit/dialogs/toast';
import type { ListedConversation } from '@/storage/conversations/records';
import { conversationManager } from '@/storage/services';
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

/** The conversations with their messages, from the first search until the list is closed. */
function useWholeConversations(isSearching: boolean) {
  const [whole, setWhole] = useState<readonly ListedConversation[]>();
  useEffect(() => {
    if (!isSearching || whole) return;
    conversationManager.getChatConversations().then(setWhole, () => {
      setWhole([]);
      toast.error('会话内容读取失败，只搜索了标题');
    });
  }, [isSearching, whole]);
  return whole;
}

/** Why the list is shorter than the user expects. */
function ListingNotice({ isEmpty, isReading }: { isEmpty: boolean; isReading: boolean }) {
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
  if (listing === 'reading' || isReading) return <p className={styles.none}>正在读取会话…</p>;
  return isEmpty && <p className={styles.none}>暂无会话</p>;
}

function Conversations({ onClose }: Pick<PopoverAnchor, 'onClose'>) {
  const [search, setSearch] = useState('');
  const assistant = useChatController(state => state.currentAssistant);
  const currentId = useChatController(state => state.currentConversationId);
  const conversations = useChatController(state => state.conversations);
  const wanted = useDeferredValue(search);
  useEffect(() => void loadConversations(), []);
  const isSearching = wanted.trim() !== '';
  const whole = useWholeConversations(isSearching);
  const days = useMemo(() => {
    const said = new Map(whole?.map(({ id, messages }) => [id, messages]));
    const shown = conversations
      .filter(conversation => belongsToAssistant(conversation, assistant))
      .map(conversation => ({ messages: said.get(conversation.id), ...conversation }));
    return groupByDay(searchConversations(shown, wanted));
  }, [conversations, whole, assistant, wanted]);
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
        <ListingNotice isEmpty={days.length === 0} isReading={isSearching && !whole} />
        {days.map(({ bucket, items }) => (
          <section key={bucket} aria-label={bucket}>
            <h3>{bucket}</h3>
            {items.map(hit => (
              <ConversationRow
                key={hit.conversation.id}
                hit={hit}
                isCurrent={hit.conversation.id === currentId}
                onChoose={() => {
                  void switchConversation(hit.conversation);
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
