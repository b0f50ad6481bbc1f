/*
 * Stacks the banners that tell why the project can't be edited, that the login has expired, and
 * how this copy stands to the cloud. The read-only reason steers most of it: it picks the first
 * banner, decides whether sync is mentioned, and goes into the presence hook. Sync messages come
 * before presence, which shows only when there is nothing more pressing.
 */
import { type ReactNode, useEffect, useState, useSyncExternalStore } from 'react';
import { useAuthState } from '@/account/authState';
import { hasLostSession } from '@/account/webSession';
import {
  projectReadonlyReason,
  type ReadonlyReason,
  readonlyWarning,
  subscribeToReadonly,
} from '@/canvas/model/readonlyState';
import { sendWindowEvent } from '@/common/windowEvents';
import { Button } from '@/kit/controls/Button';
import { coversCanvas } from '@/kit/covers/covers';
import { toast } from '@/kit/dialogs/toast';
import { Banner } from '@/kit/status/Banner';
import { zLayers } from '@/kit/zLayers';
import { acquireProjectTabLock } from '@/projects/open/tabLock';
import { projectActions } from '@/projects/services';
import { projectSyncMarks as marks } from '@/storage/projects/syncMarks';
import styles from './banners.module.css';
import { describePresence, isActiveEditor } from './presence/peers';
import type { PresenceSession } from './presence/presenceSession';
import { useProjectPresence } from './presence/useProjectPresence';
import { startCloudServices } from './start';

/** How the open project stands with other tabs, other devices and the cloud. */
export function EditorBanners({ projectId }: { projectId: string }) {
  const reason = useSyncExternalStore(subscribeToReadonly, projectReadonlyReason);
  const isAuthenticated = useAuthState(state => state.isAuthenticated);
  const { session, deviceLabel, requestEdit } = useProjectPresence(projectId, reason);
  // What startCloudServices returns becomes the effect's cleanup, run before the services start
  // for another project and on unmount.
  useEffect(() => startCloudServices(projectId), [projectId]);
  return (
    <div ref={coversCanvas('rail')} className={styles.banners} style={{ zIndex: zLayers.CHROME }}>
      {reason && (
        <ReadOnlyBanner
          projectId={projectId}
          reason={reason}
          deviceLabel={deviceLabel}
          onRequestEdit={requestEdit}
        />
      )}
      {!isAuthenticated && hasLostSession() && (
        <Banner variant="warn" action={action('重新登录', () => sendWindowEvent('orvex_request_relogin'))}>
          登录已过期：改动只保存在这个浏览器里，重新登录后才会上传
        </Banner>
      )}
      {reason !== 'tab' && (
        <CloudSyncBanner
          projectId={projectId}
          fallback={!reason && session && <PresenceBanner session={session} />}
        />
      )}
    </div>
  );
}

const action = (label: string, onClick: () => void, disabled = false) => (
  <Button variant="ghost" size="sm" disabled={disabled} onClick={onClick}>
    {label}
  </Button>
);

/**
 * A conflict outranks a newer remote version: if both marks are set, only the conflict shows. With
 * neither, the fallback takes the place; a false or null one draws nothing.
 */
function CloudSyncBanner({ projectId, fallback }: { projectId: string; fallback?: ReactNode }) {
  const isDeferred = useSyncExternalStore(marks.subscribe, () => marks.isProjectSyncDeferred(projectId));
  const isBehind = useSyncExternalStore(marks.subscribe, () => marks.isProjectRemoteNewer(projectId));
  if (isDeferred) {
    return (
      <Banner variant="warn" action={action('处理冲突', () => marks.resolveConflict.request(projectId))}>
        该项目与其他设备的版本冲突，当前改动暂未同步到云端。可先复制需要的节点或导出备份，再点「处理冲突」。
      </Banner>
    );
  }
  if (!isBehind) return fallback;
  return (
    <Banner variant="info" action={action('加载最新', () => marks.loadLatest.request(projectId))}>
      其他设备更新了这个项目，当前画布不是最新版本。
    </Banner>
  );
}

/**
 * There are three outcomes. A lock that was acquired and adopted is kept, as the project now holds
 * it. One that was acquired but not adopted is released without a word, or this tab would go on
 * blocking others. If it wasn't acquired, the user is told to close the other tab.
 */
async function takeOverFromTab(projectId: string) {
  const lock = await acquireProjectTabLock(projectId, null);
  if (lock.acquired && projectActions.adoptProjectLock(projectId, lock)) return;
  lock.release();
  if (lock.acquired) return;
  toast.warning(
    '这个项目正在另一个标签页编辑，请先关闭那个标签页（或在那边返回首页），再点「改为编辑」',
    5000,
  );
}

interface ReadOnlyBannerProps {
  projectId: string;
  reason: ReadonlyReason;
  deviceLabel: string | undefined;
  onRequestEdit(): unknown;
}

function ReadOnlyBanner({
  projectId,
  reason,
  deviceLabel = '另一台设备',
  onRequestEdit,
}: ReadOnlyBannerProps) {
  // Disables the button while a request runs, so that a second click can't start another. The
  // finally block frees it after a failure too.
  const [isBusy, setBusy] = useState(false);
  async function edit() {
    setBusy(true);
    try {
      await (reason === 'tab' ? takeOverFromTab(projectId) : onRequestEdit());
    } finally {
      setBusy(false);
    }
  }
  // This reason gets no button, so edit() only ever deals with another tab or another device.
  if (reason === 'newer') return <Banner variant="warn">{readonlyWarning()}</Banner>;
  return (
    <Banner variant="info" action={action('改为编辑', edit, isBusy)}>
      {reason === 'tab' ? '只读：这个项目已在另一个标签页打开' : `只读查看 · 「${deviceLabel}」正在编辑`}
    </Banner>
  );
}

function PresenceBanner({ session }: { session: PresenceSession }) {
  // Both functions are passed without their object, so they must not depend on `this`. peers has
  // to return the same value until something changes, or React would render without end.
  const peers = useSyncExternalStore(session.subscribe, session.peers);
  // One moment serves both the text and the colour, so that they can't disagree about whether a
  // peer is active.
  const now = Date.now();
  const shown = describePresence(peers, now);
  return shown && <Banner variant={isActiveEditor(shown.peer, now) ? 'warn' : 'info'}>{shown.text}</Banner>;
}
