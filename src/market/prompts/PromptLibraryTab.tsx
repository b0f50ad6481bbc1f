import { BookText } from 'lucide-react';
import { Suspense } from 'react';
import { settingsKeys } from '@/common/settings';
import { EdgeTab } from '@/kit/drawers/EdgeTab';
import { LateNothing } from '@/kit/late/LateFailure';
import { latePart } from '@/kit/late/latePart';
import { usePromptPanel } from './promptPanel';

const PromptLibraryPanel = latePart(
  async () => (await import('./PromptLibraryPanel')).PromptLibraryPanel,
  LateNothing,
);

/** Opens and closes the prompt library. */
export function PromptLibraryTab({ tabOffset }: { tabOffset: number }) {
  const { isOpen } = usePromptPanel();
  return (
    <>
      <EdgeTab
        storageKey={settingsKeys.promptPanelTab}
        defaultTop={328}
        offset={tabOffset}
        title="提示词库（可上下拖动）"
        aria-label={isOpen ? '关闭提示词库' : '打开提示词库'}
        aria-expanded={isOpen}
        onClick={() => usePromptPanel.setState({ isOpen: !isOpen })}
      >
        <BookText size={14} />
        词库
      </EdgeTab>
      <Suspense>{isOpen && <PromptLibraryPanel />}</Suspense>
    </>
  );
}
