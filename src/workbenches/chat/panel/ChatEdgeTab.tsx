import { MessageCircle } from 'lucide-react';
import { type ComponentProps, Suspense, useState } from 'react';
import { settingsKeys } from '@/common/settings';
import { EdgeTab } from '@/kit/drawers/EdgeTab';
import { openSideDrawer, useIsSideDrawerOpen } from '@/kit/drawers/openDrawer';
import { SideDrawer } from '@/kit/drawers/SideDrawer';
import { latePart } from '@/kit/late/latePart';
import { ChatErrorBoundary } from '../thread/errorBoundaries';
import { chatDrawerId } from './chatDrawer';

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
  /** The distance from the right edge, in pixels. */
  tabOffset: number;
}

/** The tab at the right edge of a project that opens the AI chat. */
export function ChatEdgeTab({ tabOffset }: ChatEdgeTabProps) {
  const isOpen = useIsSideDrawerOpen(chatDrawerId);
  const [isZoomed, setZoomed] = useState(false);
  const [wasOpen, setWasOpen] = useState(isOpen);
  if (isOpen && !wasOpen) setWasOpen(true);
  return (
    <>
      <EdgeTab
        storageKey={settingsKeys.chatTabTop}
        defaultTop={88}
        offset={tabOffset}
        title="AI 对话（可上下拖动）"
        aria-label="展开 AI 对话"
        onClick={() => openSideDrawer(chatDrawerId)}
      >
        <MessageCircle size={14} />
        AI
      </EdgeTab>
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
