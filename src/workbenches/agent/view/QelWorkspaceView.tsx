import { useEffect, useState } from 'react';
import { settingsKeys } from '@/common/settings';
import { onWindowEvent } from '@/common/windowEvents';
import { closeSideDrawer, openSideDrawer, useIsSideDrawerOpen } from '@/kit/drawers/openDrawer';
import { SideDrawer } from '@/kit/drawers/SideDrawer';
import { usePanelTracking } from '@/platform/telemetry/usePanelTracking';
import { QelWorkspace } from './QelWorkspace';
import '../events';

const drawerId = 'agent';
const usualWidth = 480;
/** The width that the agent's own sidebar adds. */
const sidebarWidth = 240;

function QelWorkspaceEntryTracker() {
  usePanelTracking('assistant.qel', { entry: 'sprite' });
  return null;
}

/**
 * The agent beside the canvas, or over it. From its first opening it stays mounted while the project is open: a frame that
 * leaves the document, or moves in it, loads anew.
 */
export function QelWorkspaceView() {
  const isOpen = useIsSideDrawerOpen(drawerId);
  const [isFullscreen, setFullscreen] = useState(false);
  const [hasSidebar, setHasSidebar] = useState(false);
  useEffect(() => {
    openSideDrawer(drawerId);
    const stop = onWindowEvent('orvex_open_qel_workspace', () => openSideDrawer(drawerId));
    return () => {
      stop();
      closeSideDrawer(drawerId);
    };
  }, []);
  return (
    <SideDrawer
      id={drawerId}
      label="TavrelAgent"
      storageKey={settingsKeys.agentWidth}
      usualWidth={usualWidth}
      largestShare={0.5}
      fullscreen={isFullscreen}
      widthBoost={hasSidebar ? sidebarWidth : 0}
      showWidthHint={false}
    >
      {isOpen && <QelWorkspaceEntryTracker />}
      <QelWorkspace
        isOpen={isOpen}
        isFullscreen={isFullscreen}
        onFullscreen={() => setFullscreen(!isFullscreen)}
        onBack={() => closeSideDrawer(drawerId)}
        onSidebarOpenChange={setHasSidebar}
      />
    </SideDrawer>
  );
}
