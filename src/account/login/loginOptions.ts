import type { SiteStatus } from '@/common/bridge/paymentApi';

/** Which ways to log in the account site offers, and what it asks before. */
export interface SiteLoginOptions {
  /** The site has a user agreement. */
  userEnabled: boolean;
  /** The site has a privacy policy. */
  privacyEnabled: boolean;
  scanEnabled: boolean;
  oauthEnabled: boolean;
  smsEnabled: boolean;
  phoneBindingRequired: boolean;
  loading: boolean;
}

/** Methods count as offered unless the site says otherwise; the WeChat authorisation also needs this edition's help. */
export function readLoginOptions(status: SiteStatus, wechatAvailable: boolean): SiteLoginOptions {
  return {
    userEnabled: status.user_agreement_enabled === true,
    privacyEnabled: status.privacy_policy_enabled === true,
    scanEnabled: status.wechat_mp_login_enabled !== false,
    oauthEnabled: status.wechat_oauth !== false && wechatAvailable,
    smsEnabled: status.sms_login_enabled !== false,
    phoneBindingRequired: status.phone_binding_required === true,
    loading: false,
  };
}

/** Before and instead of the site's answer. Each method then tells by itself that the site can't be reached. */
export const defaultLoginOptions: SiteLoginOptions = readLoginOptions({}, false);

export type LoginTab = 'scan' | 'sms' | 'password';
export type ScanMode = 'qr' | 'oauth' | 'hidden';

type Offered = Pick<SiteLoginOptions, 'scanEnabled' | 'oauthEnabled' | 'smsEnabled'>;

export function scanModeFor({ scanEnabled, oauthEnabled }: Omit<Offered, 'smsEnabled'>): ScanMode {
  if (scanEnabled) return 'qr';
  return oauthEnabled ? 'oauth' : 'hidden';
}

export function visibleLoginTabs(options: Offered): LoginTab[] {
  const tabs: LoginTab[] = ['password'];
  if (options.smsEnabled) tabs.unshift('sms');
  if (scanModeFor(options) !== 'hidden') tabs.unshift('scan');
  return tabs;
}

/** WeChat stands beside the scan only when the scan tab doesn't already offer it. */
export const showWeChatAlternative = ({ scanEnabled, oauthEnabled }: Omit<Offered, 'smsEnabled'>): boolean =>
  scanEnabled && oauthEnabled;
