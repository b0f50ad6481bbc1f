import { useState } from 'react';
import { formatLetterChord } from '@/canvas/view/commands/keys/chords';
import { Button } from '@/kit/controls/Button';
import { Slider } from '@/kit/controls/Slider';
import { toast } from '@/kit/dialogs/toast';
import { useArmed } from '@/kit/useArmed';
import { updateAssistantSettings } from '../../conversation/assistants';
import { useChatController } from '../../conversation/chatStore';
import { clearConversation } from '../../conversation/conversations';
import { exportConversation } from '../../conversation/exportConversation';
import { ChatPopover, type PopoverAnchor } from '../ChatPopover';
import styles from '../popover.module.css';

/** A slider's value: it follows the user's hand until it is stored, and the stored value otherwise. */
function useLive(stored: number) {
  const [live, setLive] = useState({ stored, value: stored });
  if (live.stored !== stored) setLive({ stored, value: stored });
  return [live.value, (value: number) => setLive({ stored, value })] as const;
}

function Parameters() {
  const [maxTokens, setMaxTokens] = useLive(useChatController(state => state.currentMaxTokens));
  const [temperature, setTemperature] = useLive(useChatController(state => state.currentTemperature));
  return (
    <div className={styles.sliders}>
      <Slider
        label="输出长度"
        help="maxTokens · 100–32000，按当前助手保存"
        min={100}
        max={32_000}
        step={1}
        value={maxTokens}
        onChange={setMaxTokens}
        onCommit={value => updateAssistantSettings(value, temperature)}
      />
      <Slider
        label="创造性"
        help="temperature · 0–2，越高越发散"
        min={0}
        max={2}
        step={0.1}
        format={value => value.toFixed(1)}
        value={temperature}
        onChange={setTemperature}
        onCommit={value => updateAssistantSettings(maxTokens, value)}
      />
    </div>
  );
}

const listShortcuts = () => [
  { deed: '发送 / 换行', keys: ['Enter', '⇧Enter'] },
  { deed: '提及节点 / 模板', keys: ['@', '/', formatLetterChord('T')] },
  { deed: '收起（两段式）', keys: ['Esc'] },
];

function Tools({ onClose }: Pick<PopoverAnchor, 'onClose'>) {
  const { armed, press } = useArmed<true>();
  const isEmpty = useChatController(state => state.currentMessages.length === 0);
  function clear() {
    clearConversation();
    onClose();
    toast.warning('已清空当前对话');
  }
  return (
    <div className={styles.tools}>
      <Button
        size="sm"
        variant="ghost"
        disabled={isEmpty}
        onClick={() => {
          exportConversation();
          onClose();
        }}
      >
        导出当前对话（txt）
      </Button>
      <Button
        size="sm"
        variant={armed ? 'danger' : 'ghost'}
        disabled={isEmpty}
        onClick={({ detail }) => press(true, clear, detail)}
      >
        {armed ? '再点一次确认清空' : '清空当前对话'}
      </Button>
    </div>
  );
}

export const ChatMorePopover = (anchor: PopoverAnchor) => (
  <ChatPopover {...anchor} label="对话参数与工具" align="end">
    <h3>会话参数 · 按助手保存</h3>
    <Parameters />
    <hr />
    <Tools onClose={anchor.onClose} />
    <hr />
    <dl className={styles.shortcuts}>
      {listShortcuts().map(({ deed, keys }) => (
        <div className="cx-ends" key={deed}>
          <dt>{deed}</dt>
          <dd>
            {keys.map(key => (
              <kbd key={key}>{key}</kbd>
            ))}
          </dd>
        </div>
      ))}
    </dl>
  </ChatPopover>
);
