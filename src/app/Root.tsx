import { useEffect, useState } from 'react';
import { useAuthState } from '@/account/authState';
import { userService } from '@/account/userService';
import { LoadingOverlay } from '@/kit/status/LoadingOverlay';
import { FeatureConfigProvider } from '@/platform/features/FeatureConfigProvider';
import { useFlushOnBlur, useProjectActions } from '@/projects/hooks';
import { useOpenProject } from '@/projects/open/openProject';
import { AppContent } from './AppContent';
import { EditorScreen } from './editor/EditorScreen';
import { LoginScreen } from './LoginScreen';
import { CloseGuard } from './leaving/CloseGuard';
import { flushConversationsOnBlur } from './leaving/pendingWrites';

/** The studio in its window: the home until a project is open. */
export function Root() {
  const { isAuthenticated, isBootstrapping, currentUser, setAuth } = useAuthState();
  const { project, isOpening, isExporting } = useOpenProject();
  const actions = useProjectActions({ isSignedIn: isAuthenticated });
  const [isLoggingIn, setLoggingIn] = useState(false);
  useFlushOnBlur();
  useEffect(flushConversationsOnBlur, []);

  function finishLogin() {
    setAuth(true, userService.getCurrentUser());
    setLoggingIn(false);
  }
  function screen() {
    if (project) return <EditorScreen project={project} />;
    if (isLoggingIn) return <LoginScreen onAuthSuccess={finishLogin} onClose={() => setLoggingIn(false)} />;
    return <AppContent actions={actions} onLogIn={() => setLoggingIn(true)} />;
  }
  return (
    <FeatureConfigProvider userId={currentUser?.apiId}>
      {screen()}
      <LoadingOverlay
        loading={isBootstrapping || isOpening || isExporting}
        message={isExporting ? '正在导出项目包…' : isOpening ? '正在打开项目…' : undefined}
      />
      <CloseGuard />
    </FeatureConfigProvider>
  );
}
