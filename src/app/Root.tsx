import { Suspense, useEffect, useRef, useState } from 'react';
import { useAuthState } from '@/account/authState';
import { userService } from '@/account/userService';
import { whenIdle } from '@/common/whenIdle';
import { onWindowEvent } from '@/common/windowEvents';
import { LateNothing } from '@/kit/late/LateFailure';
import { latePart } from '@/kit/late/latePart';
import { loadInBackground } from '@/kit/late/retryLater';
import { connectKitNeighbours } from '@/kit/neighbours';
import { LoadingOverlay } from '@/kit/status/LoadingOverlay';
import { FeatureConfigProvider } from '@/platform/features/FeatureConfigProvider';
import { platformHost } from '@/platform/platformHost';
import { useFlushOnBlur } from '@/projects/flushing';
import { currentProject, useOpenProject } from '@/projects/open/openProject';
import { projectActions } from '@/projects/services';
import { useProjectActions } from '@/projects/useProjectActions';
import { useAccountSwitch } from '@/storage/sync/accountSwitch/state';
import { AfterStart } from './AfterStart';
import { AppContent } from './AppContent';
import { AccountWindows } from './account/AccountWindows';
import { EditorFailure } from './canvas/EditorFailure';
import { LostHostNotice } from './LostHostNotice';
import { CloseGuard } from './leaving/CloseGuard';
import { flushOnBlur } from './leaving/pendingWrites';
import { saveBeforeLeaving } from './leaving/saveBeforeLeaving';
import { SettingsHost } from './settings/SettingsHost';
import { offerUnopenedLinks } from './unopenedLinks';
import { useUpgradeBlock } from './update/pageState';

const loadEditor = () => import('./canvas/EditorScreen');
const loadLogin = () => import('./LoginScreen');
const EditorScreen = latePart(async () => (await loadEditor()).EditorScreen, EditorFailure);
const LoginScreen = latePart(async () => (await loadLogin()).LoginScreen);
const AccountSwitchFailure = latePart(
  async () => (await import('./sync/AccountSwitchFailure')).AccountSwitchFailure,
);

// The studio works without them.
const Monitors = latePart(async () => (await import('./monitoring/Monitors')).Monitors, LateNothing);

/** The editor is much code, and reading it holds the page: the home draws and settles first. */
const preloadAfterMs = 300;

/** Begins work that can wait until the user sees something. The host watches whether a page comes to draw. */
function afterFirstFrame(onDrawn: () => void): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const frame = requestAnimationFrame(() => {
    timer = setTimeout(() => {
      platformHost.shell.notifyRendererAlive();
      onDrawn();
      loadInBackground(
        () => import('./sync/syncSession'),
        ({ startSyncSession }) => startSyncSession(),
      );
      loadInBackground(
        () => import('@/models/errors/waysOut'),
        ({ wordFailure }) => connectKitNeighbours({ wordFailure }),
      );
      // Where it fails now, it is tried again when the screen is needed. On a slow line the login would wait for the editor.
      timer = setTimeout(() => {
        void loadLogin()
          .then(loadEditor)
          .then(() => import('@/workbenches/startPages'))
          .then(({ startPages }) => whenIdle(startPages, 5000))
          .catch(() => {});
      }, preloadAfterMs);
    });
  });
  return () => {
    cancelAnimationFrame(frame);
    clearTimeout(timer);
  };
}

/** The studio in its window: the home until a project is open. */
export function Root() {
  const { isAuthenticated, isBootstrapping, currentUser, setAuth } = useAuthState();
  const project = useOpenProject(state => state.project);
  const isOpening = useOpenProject(state => state.isOpening);
  const isExporting = useOpenProject(state => state.isExporting);
  const switchPhase = useAccountSwitch(state => state.phase);
  const isBlocked = useUpgradeBlock(state => state.isBlocked);
  // In a browser the session may turn out to be another account's than the stored login.
  const actions = useProjectActions({ isSignedIn: isAuthenticated && !isBootstrapping });
  const [isLoggingIn, setLoggingIn] = useState(false);
  const leftProjectId = useRef<string>(undefined);
  const [hasDrawn, setHasDrawn] = useState(false);
  useFlushOnBlur();
  useEffect(flushOnBlur, []);
  useEffect(offerUnopenedLinks, []);
  useEffect(() => afterFirstFrame(() => setHasDrawn(true)), []);
  useEffect(
    () =>
      onWindowEvent('orvex_request_relogin', async () => {
        if (!(await saveBeforeLeaving('不保存并重新登录'))) return;
        const project = currentProject();
        // No project is open when the login is on screen already.
        if (project) {
          leftProjectId.current = project.id;
          projectActions.handleCloseProject();
        }
        setLoggingIn(true);
      }),
    [],
  );

  /** Back to the project from which the user went to log in. */
  function leaveLogin() {
    setLoggingIn(false);
    const projectId = leftProjectId.current;
    leftProjectId.current = undefined;
    // Another account's projects may be on their way in a browser.
    if (projectId && useAccountSwitch.getState().phase === 'idle')
      void projectActions.handleOpenProject(projectId);
  }
  function finishLogin() {
    setAuth(true, userService.getCurrentUser());
    leaveLogin();
  }
  function screen() {
    if (isBlocked) return null;
    if (switchPhase === 'failed') return <AccountSwitchFailure />;
    if (project) return <EditorScreen project={project} />;
    if (isLoggingIn) return <LoginScreen onAuthSuccess={finishLogin} onClose={leaveLogin} />;
    return <AppContent actions={actions} onLogIn={() => setLoggingIn(true)} />;
  }
  return (
    <FeatureConfigProvider userId={currentUser?.apiId}>
      <Suspense fallback={<LoadingOverlay loading />}>{screen()}</Suspense>
      <LoadingOverlay
        loading={isBootstrapping || switchPhase === 'running' || isOpening || isExporting}
        message={isExporting ? '正在导出项目包…' : isOpening ? '正在打开项目…' : undefined}
      />
      <SettingsHost />
      <AfterStart />
      <Suspense>{hasDrawn && <Monitors userId={currentUser?.apiId} />}</Suspense>
      <AccountWindows key={currentUser?.apiId} />
      <CloseGuard />
      <LostHostNotice />
    </FeatureConfigProvider>
  );
}
