/*
 * Holds the cloud parts of the home: a project's sync menu, the panel of cloud projects and the
 * conflict dialog. Both the menu and the panel get the same decide function, so a question from
 * either appears in the one dialog. While the layer is mounted it also polls the sync for fresh
 * statuses.
 */
import { CloudOff, CloudUpload, RefreshCw } from 'lucide-react';
import { useEffect } from 'react';
import { errorCode } from '@/common/errors';
import { createLog } from '@/common/log';
import { toast } from '@/kit/dialogs/toast';
import { DropdownMenu } from '@/kit/overlays/DropdownMenu';
import type { MenuItem } from '@/kit/overlays/MenuList';
import type { ProjectSync } from '@/projects/cloud/projectSync';
import type { Decide, ProjectSyncStatus } from '@/projects/cloud/records';
import { startPolling } from '../../sync/polling';
import { CloudConflictDialog, useCloudChoice } from './CloudConflictDialog';
import { CloudProjectsModal } from './CloudProjectsModal';
import { codeText } from './codeTexts';

const log = createLog('useHomeCloud');

export interface CloudMenuPlace {
  projectId: string;
  anchor: Element;
  open: boolean;
}

/**
 * Builds a menu handler that starts the work without waiting for it. A failure is caught here,
 * logged and shown as a toast under the action's name, so no rejection is left unhandled.
 */
const attempt = (action: string, work: () => Promise<unknown>) => () =>
  void work().catch(error => {
    log.warn(`${action}失败`, error);
    toast.error(`${action}失败：${codeText(errorCode(error))}`);
  });

function menuItems(
  sync: ProjectSync,
  id: string,
  view: ProjectSyncStatus | undefined,
  decide: Decide,
): MenuItem[] {
  const link = attempt('同步', () => sync.syncToCloud(id, decide));
  const retry = attempt('重试同步', () => sync.retry(id));
  const unlink = attempt('取消同步', () => sync.unlink(id).then(() => toast.success('已取消同步')));
  // No status means that the project isn't linked yet, so linking is the only choice.
  if (!view) return [{ key: 'link', label: '同步到云端', icon: <CloudUpload />, onSelect: link }];
  const unlinkItem = { key: 'unlink', label: '取消同步', icon: <CloudOff />, onSelect: unlink };
  // For a foreign status a retry isn't offered; the link can only be removed.
  if (view.status === 'foreign') return [unlinkItem];
  return [{ key: 'retry', label: '重试同步', icon: <RefreshCw />, onSelect: retry }, unlinkItem];
}

/**
 * Returns what startPolling returns, which the effect below uses as its cleanup. The first refresh
 * is unforced and the later checks, set at 30 seconds, are forced. A failed refresh is only logged
 * and doesn't disturb the user with a toast.
 */
function keepStatusesFresh(sync: ProjectSync) {
  const refresh = (force: boolean) =>
    sync.refreshAll(force).catch(error => log.warn('刷新云端状态失败', error));
  return startPolling({ everyMs: 30_000, first: () => refresh(false), check: () => refresh(true) });
}

interface HomeCloudLayerProps {
  sync: ProjectSync;
  menu: CloudMenuPlace | undefined;
  menuStatus: ProjectSyncStatus | undefined;
  onCloseMenu(): void;
  isPanelOpen: boolean;
  onClosePanel(): void;
}

export function HomeCloudLayer({
  sync,
  menu,
  menuStatus,
  onCloseMenu,
  isPanelOpen,
  onClosePanel,
}: HomeCloudLayerProps) {
  // The rest holds request and resolve, which are just the props of the conflict dialog.
  const { decide, ...choice } = useCloudChoice();
  useEffect(() => keepStatusesFresh(sync), [sync]);
  // The menu is keyed by project id, so moving to another project mounts a fresh menu and doesn't
  // reuse the old one at a new anchor.
  return (
    <>
      {menu && (
        <DropdownMenu
          key={menu.projectId}
          aria-label="云端同步"
          open={menu.open}
          anchorEl={menu.anchor}
          items={menuItems(sync, menu.projectId, menuStatus, decide)}
          onClose={onCloseMenu}
        />
      )}
      <CloudProjectsModal open={isPanelOpen} onClose={onClosePanel} decide={decide} sync={sync} />
      <CloudConflictDialog {...choice} />
    </>
  );
}
