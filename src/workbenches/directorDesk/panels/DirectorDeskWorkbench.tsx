import { Box } from 'lucide-react';
import { usePanelTracking } from '@/platform/telemetry/usePanelTracking';
import type { OverlayProps } from '../../frame/records';
import { WorkbenchFrame } from '../../frame/WorkbenchFrame';
import { useDeskNode } from '../store/useDeskNode';
import { DirectorViewport } from '../viewport/DirectorViewport';
import { DirectorShell } from './DirectorShell';
import { DeskActions, ViewModeSwitch } from './topBar/DeskActions';
import { SceneName } from './topBar/SceneName';
import { useDeskKeys } from './topBar/useDeskKeys';

/** The director desk's window. */
export function DirectorDeskWorkbench({ request: { nodeId }, onClose }: OverlayProps<{ nodeId: string }>) {
  usePanelTracking('studio.director3d');
  useDeskKeys();
  const isOpen = useDeskNode(nodeId, onClose);
  return (
    <WorkbenchFrame
      title="3D 导演台"
      icon={<Box size={16} />}
      subject={isOpen && <SceneName />}
      actions={
        isOpen && (
          <>
            <ViewModeSwitch />
            <DeskActions onClose={onClose} />
          </>
        )
      }
      onClose={onClose}
      ownsKeys
    >
      {isOpen && (
        <DirectorShell>
          <DirectorViewport />
        </DirectorShell>
      )}
    </WorkbenchFrame>
  );
}
