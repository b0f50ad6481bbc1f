import { create } from 'zustand';
import { onSettingChangedElsewhere, readSetting, settingsKeys } from '@/common/settings';
import { together } from '@/common/together';
import { onWindowEvent } from '@/common/windowEvents';
import { toast } from '@/kit/dialogs/toast';
import { followCredentials, loadCredentials } from '@/platform/credentials';
import { holdsDataOfOtherAccount } from '@/platform/identity';
import { platformHost } from '@/platform/platformHost';
import { refreshApiConfig } from './apiConfig';
import { readLoginRecord } from './loginRecord';
import { neighbours } from './neighbours';
import type { AccountUser } from './records';
import { bootstrapWebSession, reloadForOtherAccount, removeWebLogin } from './webSession';

interface AuthState {
  isAuthenticated: boolean;
  currentUser: AccountUser | undefined;
  /** The browser edition is still asking whose session it has. */
  isBootstrapping: boolean;
  setIsAuthenticated(isAuthenticated: boolean): void;
  setCurrentUser(user: AccountUser | undefined): void;
  setAuth(isAuthenticated: boolean, user?: AccountUser): void;
}

/** Whether somebody is logged in, for the screens. Logging out anywhere in the page changes it. */
export const useAuthState = create<AuthState>()(set => ({
  isAuthenticated: false,
  currentUser: undefined,
  isBootstrapping: false,
  setIsAuthenticated: isAuthenticated => set({ isAuthenticated }),
  setCurrentUser: currentUser => set({ currentUser }),
  setAuth: (isAuthenticated, currentUser) => set({ isAuthenticated, currentUser }),
}));

/** A login is stored before the user is asked about the last account's data, and counts only when that is settled. */
function readStoredAuth() {
  const user = readLoginRecord()?.user;
  const currentUser = user && !holdsDataOfOtherAccount(String(user.apiId)) ? user : undefined;
  return { isAuthenticated: currentUser !== undefined, currentUser };
}

/** What the web back end's WeChat login brings back in the page's address when it fails. */
const loginErrorTexts: Record<string, string> = {
  cancelled: '已取消微信登录',
  state_invalid: '微信登录已超时，请重新发起',
  auth_failed: '微信授权失败，请重新扫码',
  register_disabled: '当前未开放注册，请联系管理员',
  not_enabled: '微信登录未开启，请联系管理员',
  access_denied: '该账号暂不能使用网页版，请联系客服',
};

function reportLoginError() {
  const address = new URL(location.href);
  const code = address.searchParams.get('login_error');
  if (code === null) return;
  address.searchParams.delete('login_error');
  history.replaceState(history.state, '', address);
  // The toast host mounts in this turn.
  setTimeout(() => toast.error(loginErrorTexts[code] ?? '微信登录失败，请稍后重试'));
}

/** The session's own cookies decide in a browser; the stored login only mirrors them. */
async function bootstrapWebAuth() {
  useAuthState.setState({ isBootstrapping: true });
  try {
    await bootstrapWebSession();
    const auth = readStoredAuth();
    if (!auth.currentUser || !reloadForOtherAccount(auth.currentUser.apiId)) useAuthState.setState(auth);
  } finally {
    useAuthState.setState({ isBootstrapping: false });
  }
}

async function endExpiredSession() {
  const { isAuthenticated } = readStoredAuth();
  await removeWebLogin();
  useAuthState.getState().setAuth(false);
  if (isAuthenticated) toast.warning('登录已过期，请重新登录');
}

/** Restores the login and follows it in other tabs; answers how to stop following. */
export function startAuthState(): () => void {
  const isWeb = platformHost.kind === 'web';
  useAuthState.setState(readStoredAuth());

  function followOtherTab() {
    refreshApiConfig();
    const user = readLoginRecord()?.user;
    if (isWeb && user && reloadForOtherAccount(user.apiId)) return;
    useAuthState.setState(readStoredAuth());
  }
  const stops = [
    onSettingChangedElsewhere(settingsKeys.login, followOtherTab),
    followCredentials(refreshApiConfig),
    // Changes of other windows weren't heard while the host was out of reach.
    onWindowEvent('orvex_host_connection', ({ isConnected }) => {
      if (isConnected) void loadCredentials().then(refreshApiConfig);
    }),
  ];
  if (isWeb) {
    // A logout, unlike a session that has run out: the project must not stay for whoever comes next.
    const leave = () => readSetting(settingsKeys.autoLoginHeld) && neighbours.reloadPage();
    stops.push(onSettingChangedElsewhere(settingsKeys.autoLoginHeld, leave));
    stops.push(onWindowEvent('orvex_session_expired', () => void endExpiredSession()));
    reportLoginError();
    void bootstrapWebAuth();
  }
  return together(...stops);
}
