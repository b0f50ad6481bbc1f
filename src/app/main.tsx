import { StrictMode } from 'react';
import { createRoot } from 'react-dom/client';
import { useAuthState } from '@/account/authState';
import { LoginPage } from '@/account/login/LoginPage';
import { startAccount } from '@/account/start';
import { userService } from '@/account/userService';
import { Button } from '@/kit/controls/Button';
import { GlobalConfirmHost } from '@/kit/dialogs/GlobalConfirmHost';
import { GlobalToastHost } from '@/kit/dialogs/GlobalToastHost';
import { startTheme } from '@/kit/theme/startTheme';
import { FeatureConfigProvider } from '@/platform/features/FeatureConfigProvider';
import { RootErrorBoundary } from './rootErrorBoundary/RootErrorBoundary';

function Studio() {
  const { isAuthenticated, isBootstrapping, currentUser, setAuth } = useAuthState();
  if (isBootstrapping) return null;
  if (!isAuthenticated) {
    return <LoginPage onAuthSuccess={() => setAuth(true, userService.getCurrentUser())} />;
  }
  return (
    <FeatureConfigProvider userId={currentUser?.apiId}>
      <main>
        <h1>{currentUser?.display_name || currentUser?.username}</h1>
        <Button onClick={() => userService.logout()}>退出登录</Button>
      </main>
    </FeatureConfigProvider>
  );
}

startTheme();
await startAccount();
const root = document.getElementById('root');
if (root) {
  createRoot(root).render(
    <StrictMode>
      <RootErrorBoundary>
        <Studio />
        <GlobalToastHost />
        <GlobalConfirmHost />
      </RootErrorBoundary>
    </StrictMode>,
  );
}
