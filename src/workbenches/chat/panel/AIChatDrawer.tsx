import { Send, Square, X } from 'lucide-react';
import { type KeyboardEvent, useEffect, useState } from 'react';
import { IconButton } from '@/kit/controls/IconButton';
import { TextArea } from '@/kit/controls/TextArea';
import { closeSideDrawer } from '@/kit/drawers/openDrawer';
import { isComposingKey } from '@/kit/keys';
import { useChatController } from '../conversation/chatStore';
import { loadConversations } from '../conversation/conversations';
import { stopGeneration } from '../conversation/replies/reply';
import { sendMessage } from '../conversation/replies/sendMessage';
import { ChatThreadView } from '../thread/ChatThreadView';
import { chatDrawerId } from './chatDrawer';
import styles from './panel.module.css';

/** The AI chat, inside its drawer. */
export function AIChatDrawer() {
  const [text, setText] = useState('');
  const isReplying = useChatController(({ reply }) => reply !== undefined);
  useEffect(() => void loadConversations(), []);

  function send() {
    if (isReplying || !text.trim()) return;
    void sendMessage(text.trim());
    setText('');
  }
  function onKeyDown(event: KeyboardEvent) {
    if (isComposingKey(event) || event.key !== 'Enter' || event.shiftKey) return;
    event.preventDefault();
    send();
  }
  return (
    <div className={styles.panel} data-ai-chat-drawer="true">
      <header>
        <h2>AI 对话</h2>
        <IconButton label="关闭" onClick={() => closeSideDrawer(chatDrawerId)}>
          <X size={16} />
        </IconButton>
      </header>
      <ChatThreadView />
      <footer>
        <TextArea
          aria-label="输入消息"
          placeholder="问问画布上的内容…"
          rows={3}
          value={text}
          onChange={setText}
          onKeyDown={onKeyDown}
        />
        {isReplying ? (
          <IconButton label="停止" onClick={stopGeneration}>
            <Square size={16} />
          </IconButton>
        ) : (
          <IconButton label="发送" disabled={!text.trim()} onClick={send}>
            <Send size={16} />
          </IconButton>
        )}
      </footer>
    </div>
  );
}
