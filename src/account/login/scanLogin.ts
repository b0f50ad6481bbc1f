import type { ScanStatus } from '@/common/bridge/signInApi';
import { errorMessage } from '@/common/errors';
import type { AuthFacet } from '@/platform/platformHost';
import type { LoginAnswer, LoginUser } from '../records';

const POLL_MS = 3000;
const EXPIRY_MS = 300_000;
const MAX_FAILED_POLLS = 3;

export interface ScanLoginState {
  status: 'loading' | ScanStatus | 'failed' | 'error';
  /** The text of the QR code; empty until there is a session. */
  qrUrl: string;
  /** Why it failed. */
  message: string;
}

export interface ScanLoginParts {
  auth: Pick<AuthFacet, 'wechatMPScanCreate' | 'wechatMPScanPoll' | 'wechatMPScanClaim'>;
  storeLogin(user: LoginUser, cookies: string): Promise<LoginAnswer>;
  onChange(state: ScanLoginState): void;
  onSuccess(): void;
}

/**
 * One session of logging in by a scan: a QR code, polls until the phone has confirmed, then the claim of the login.
 * Answers how to give it up; only a login that is stored is reported after that.
 */
export function startScanLogin({ auth, storeLogin, onChange, onSuccess }: ScanLoginParts): () => void {
  let givenUp = false;
  /** The polls have led to an end, so answers that are still under way count no more. */
  let decided = false;
  let failedPolls = 0;
  let pollTimer: ReturnType<typeof setInterval> | undefined;
  let expiryTimer: ReturnType<typeof setTimeout> | undefined;
  let state: ScanLoginState = { status: 'loading', qrUrl: '', message: '' };

  function show(change: Partial<ScanLoginState>) {
    if (givenUp) return;
    state = { ...state, ...change };
    onChange(state);
  }

  function decide(status: ScanLoginState['status'], message = '') {
    decided = true;
    clearInterval(pollTimer);
    clearTimeout(expiryTimer);
    show({ status, message });
  }

  async function claim(scene: string, nonce: string) {
    if (!auth.wechatMPScanClaim) {
      return show({ status: 'error', message: '登录认领失败：本地会话丢失，请刷新二维码' });
    }
    const answer = await auth.wechatMPScanClaim(scene, nonce);
    if (givenUp) return;
    if (!answer.success || !answer.user || !answer.cookies) {
      return show({ status: 'error', message: answer.message || '登录认领失败，请刷新二维码' });
    }
    const login = await storeLogin(answer.user, answer.cookies);
    // Requests go out for the new account from now on, whatever the window has turned to.
    if (login.success) onSuccess();
    else show({ status: 'error', message: login.message });
  }

  async function poll(scene: string, nonce: string) {
    const answer = await auth
      .wechatMPScanPoll(scene)
      .catch(error => ({ success: false as const, message: errorMessage(error) }));
    if (givenUp || decided) return;
    if (!answer.success) {
      failedPolls++;
      if (failedPolls >= MAX_FAILED_POLLS) decide('error', answer.message || '网络异常，请稍后再试');
      return;
    }
    failedPolls = 0;
    const status = answer.status ?? 'expired';
    if (status === 'expired') return decide('expired');
    if (status !== 'confirmed') return show({ status });
    decide('confirmed');
    await claim(scene, nonce);
  }

  async function create() {
    if (!auth.wechatMPScanCreate) return decide('error', '扫码登录服务不可用，请稍后重试');
    const answer = await auth.wechatMPScanCreate();
    if (givenUp) return;
    const { scene, qrUrl, nonce } = answer;
    if (!answer.success || !scene || !qrUrl || !nonce) {
      return decide('error', answer.message || '生成二维码失败');
    }
    show({ status: 'pending', qrUrl });
    const look = () => void poll(scene, nonce).catch(fail);
    pollTimer = setInterval(look, POLL_MS);
    expiryTimer = setTimeout(() => decide('expired'), EXPIRY_MS);
    look();
  }

  const fail = (error: unknown) => decide('error', errorMessage(error, '网络异常，请稍后再试'));

  onChange(state);
  void create().catch(fail);
  return () => {
    givenUp = true;
    clearInterval(pollTimer);
    clearTimeout(expiryTimer);
  };
}
