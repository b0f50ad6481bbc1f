import { BookText } from 'lucide-react';
import { Suspense } from 'react';
import { settingsKeys } from '@/common/settings';
import { useDraggableTab } from '@/kit/drawers/useDraggableTab';
import { LateNothing } from '@/kit/late/LateFailure';
import { latePart } from '@/kit/late/latePart';
import { usePromptPanel } from './promptPanel';
import styles from './tab.module.css';

const PromptLibraryPanel = latePart(
  async () => (await import('./PromptLibraryPanel')).PromptLibraryPanel,
  LateNothing,
);

/** Opens and closes the prompt library, at the right edge of a project. */
export function PromptLibraryTab() {
  const { isOpen } = usePromptPanel();
  const { top, dragging, ref, dragHandlers, shouldHandleClick } = useDraggableTab(
    settingsKeys.promptPanelTab,
    328,
  );
  return (
    <>
      <button
        ref={ref}
        type="button"
        className={styles.tab}
        style={{ top }}
        data-dragging={dragging}
        title="提示词库（可上下拖动）"
        aria-label={isOpen ? '关闭提示词库' : '打开提示词库'}
        aria-expanded={isOpen}
        {...dragHandlers}
        onClick={() => shouldHandleClick() && usePromptPanel.setState({ isOpen: !isOpen })}
      >
        <BookText size={14} />
        词库
      </button>
      <Suspense>{isOpen && <PromptLibraryPanel />}</Suspense>
    </>
  );
}
