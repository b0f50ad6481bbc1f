import { Maximize2, Minimize2, PanelBottom, PanelLeft, PanelRight, Redo2, Undo2 } from 'lucide-react';
import type { ReactNode } from 'react';
import { sendWindowEvent } from '@/common/windowEvents';
import { IconButton } from '@/kit/controls/IconButton';
import {
  isDockedLeft,
  toggleBarDock,
  togglePromptExpanded,
  togglePromptFocusMode,
  useConsoleLayout,
} from '../shell/layout';
import styles from './prompt.module.css';
import { usePromptBarHistory } from './undo/promptBarHistory';

/** A press leaves the focus and the caret in the prompt. */
export function PromptTool(props: {
  label: string;
  active?: boolean;
  disabled?: boolean;
  onClick(): void;
  children: ReactNode;
}) {
  return (
    <IconButton {...props} size="sm" title={props.label} onMouseDown={event => event.preventDefault()} />
  );
}

export function PromptTools() {
  const { canUndo, canRedo } = usePromptBarHistory();
  const isDocked = useConsoleLayout(isDockedLeft);
  const isExpanded = useConsoleLayout(layout => layout.promptExpanded);
  const isFocused = useConsoleLayout(layout => layout.promptFocusMode);
  return (
    <div className={styles.tools}>
      <PromptTool
        label="撤销输入"
        disabled={!canUndo}
        onClick={() => sendWindowEvent('orvex_control_history_undo')}
      >
        <Undo2 size={14} />
      </PromptTool>
      <PromptTool
        label="重做输入"
        disabled={!canRedo}
        onClick={() => sendWindowEvent('orvex_control_history_redo')}
      >
        <Redo2 size={14} />
      </PromptTool>
      {!isDocked && (
        <>
          <PromptTool
            label={isExpanded ? '收起输入框' : '展开输入框'}
            disabled={isFocused}
            onClick={togglePromptExpanded}
          >
            {isExpanded ? <Minimize2 size={14} /> : <Maximize2 size={14} />}
          </PromptTool>
          <PromptTool label="聚焦编辑" active={isFocused} onClick={togglePromptFocusMode}>
            <PanelRight size={14} />
          </PromptTool>
        </>
      )}
      <PromptTool label={isDocked ? '回到底部' : '停靠到左侧'} onClick={toggleBarDock}>
        {isDocked ? <PanelBottom size={14} /> : <PanelLeft size={14} />}
      </PromptTool>
    </div>
  );
}
