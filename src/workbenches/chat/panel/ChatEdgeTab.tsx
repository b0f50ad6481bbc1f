import { MessageCircle } from 'lucide-react';
import { type ComponentProps, Suspense, useEffect, useState } from 'react';
import { settingsKeys } from '@/common/settings';
import { coversCanvas } from '@/kit/covers/covers';
import { openSideDrawer, useIsSideDrawerOpen } from '@/kit/drawers/openDrawer';
import { SideDrawer } from '@/kit/drawers/SideDrawer';
import { useDraggableTab } from '@/kit/drawers/useDraggableTab';
import { latePart } from '@/kit/late/latePart';
import { ChatErrorBoundary } from '../thread/errorBoundaries';
import { chatDrawerId } from './chatDrawer';
import styles from './tab.module.css';

const AIChatDrawer = latePart(async () => {
  const { AIChatDrawer: Drawer } = await import('./AIChatDrawer');
  return (props: ComponentProps<typeof Drawer>) => (
    <ChatErrorBoundary>
      <Drawer {...props} />
    </ChatErrorBoundary>
  );
});

/** The width of the reading panel beside the conversation. */
const zoomRoom = 480;

interface ChatEdgeTabProps {
  /** What stands between it and the right edge, in pixels. */
  tabOffset: number;
}

/** Opens the AI chat, at the right edge of a project. */
export function ChatEdgeTab({ tabOffset }: ChatEdgeTabProps) {
  const isOpen = useIsSideDrawerOpen(chatDrawerId);
  const [isZoomed, setZoomed] = useState(false);
  const [wasOpen, setWasOpen] = useState(isOpen);
  if (isOpen && !wasOpen) setWasOpen(true);
  const { top, dragging, ref, dragHandlers, shouldHandleClick } = useDraggableTab(
    settingsKeys.chatTabTop,
    88,
  );
  // Else it would hide the end of a node's toolbar.
  useEffect(() => (isOpen ? undefined : coversCanvas('rail')(ref.current)), [isOpen, ref]);
  return (
    <>
      <button
        ref={ref}
        type="button"
        className={styles.tab}
        style={{ top, right: `calc(var(--covered-right) + ${tabOffset}px)` }}
        data-dragging={dragging}
        data-open={isOpen}
        title="AI 对话（可上下拖动）"
        aria-label="展开 AI 对话"
        {...dragHandlers}
        onClick={() => shouldHandleClick() && openSideDrawer(chatDrawerId)}
      >
        <MessageCircle size={14} />
        AI
      </button>
      <SideDrawer
        id={chatDrawerId}
        label="AI 对话"
        storageKey={settingsKeys.chatWidth}
        widthBoost={isZoomed ? zoomRoom : 0}
        idleWhenCollapsed
      >
        <Suspense>{wasOpen && <AIChatDrawer onZoomChange={setZoomed} />}</Suspense>
      </SideDrawer>
    </>
  );
}
