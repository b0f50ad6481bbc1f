import { randomBytes } from 'node:crypto';
import { newReferralState, type ReferralState } from '../referral/state';
import type { MadeVoice } from '../workbenches/speechVoices';
import type { SpendingRow } from './billing';
import { type Announcement, announce, type Notification, welcome } from './notices';
import { addGift, type Gift, type Rebate } from './rewards';

export interface SiteUser {
  id: number;
  username: string;
  password: string;
  display_name: string;
  phone: string;
  email: string;
  wechat_id: string;
  role: number;
  status: number;
  /** Balance and spent quota; 500,000 are one US dollar. */
  quota: number;
  used_quota: number;
  aff_code: string;
  /** Unix seconds. */
  created_time: number;
}

export interface ApiKey {
  id: number;
  userId: number;
  name: string;
  key: string;
  group: string;
}

export interface Scan {
  purpose: 'login' | 'inspect';
  status: string;
  /** The hash of the nonce that the claim has to bring. */
  cn: string;
  userId: number;
}

export interface SmsCode {
  phone: string;
  code: string;
  /** Epoch milliseconds. */
  expiresAt: number;
}

export interface Order {
  userId: number;
  amount: number;
  money: number;
  status: 'pending' | 'success' | 'failed';
  order_status: string;
  /** Unix seconds. */
  create_time: number;
  complete_time?: number;
}

/**
 * Everything that the account site remembers. Plain data: it is written to a file, so that who is logged in today still
 * is after a restart.
 */
export const releaseKinds = {
  normal: '普通更新',
  silent: '静默更新',
  forced: '强制更新',
  damaged: '损坏的安装包',
};

export interface OfferedRelease {
  version: string;
  kind: keyof typeof releaseKinds;
  /** The unpacked release that is offered; by default the one that is running. */
  folder?: string;
}

export interface SiteState {
  release?: OfferedRelease;
  users: SiteUser[];
  /** Session cookies, system tokens and inspection tickets, with the user for whom each one stands. */
  sessions: Record<string, number>;
  systemTokens: Record<string, number>;
  tickets: Record<string, number>;
  /** The browser edition's cookies, with the site's session for which each one stands. */
  webSessions: Record<string, string>;
  apiKeys: ApiKey[];
  /**
   * Logins and orders under way, by the studio's names for them: the scene, the OAuth state's cookie, the trade number.
   */
  scans: Record<string, Scan>;
  oauthStates: Record<string, string>;
  orders: Record<string, Order>;
  /** Films in which faces were found, by the session that lets one of them speak. */
  faceSessions: Record<string, { film?: string; expiresAt: number }>;
  /** The voices that users made for Kling's videos, by id; each is ready when it is asked for again. */
  klingVoices: Record<string, { voice_id: string; voice_name: string; reads: number }>;
  /** Portraits that were registered with the Ark platform, by id. */
  arkAssets: Record<string, { Id: string; Status: 'Processing' | 'Active'; createdAt?: number }>;
  /** Styles by user, the newest first. */
  favoriteStyles: Record<string, number[]>;
  recentStyles: Record<string, number[]>;
  referral: ReferralState;
  /** The voices that users made at DashScope, by id. */
  madeVoices: Record<string, MadeVoice>;
  /** How often each slot of designed voices was used. */
  voiceSlots: Record<string, number>;
  /** The newest last. */
  smsCodes: SmsCode[];
  /** Days on which users checked in, as "userId YYYY-MM-DD". */
  checkins: string[];
  /** Redeem codes and secret codes that were used, as "userId code". */
  usedCodes: string[];
  gifts: Gift[];
  rebates: Rebate[];
  /** The newest first. */
  announcements: Announcement[];
  notifications: Notification[];
  /** As "userId share projectId", "userId assets projectId" or "userId unasked". */
  consents: string[];
  isPhoneRequired: boolean;
  /** The feature configurations that the admin back end has set otherwise than the studio's defaults. */
  featureConfigs: Record<string, unknown>;
  /** How far the admin back end's clock runs ahead of this machine's. */
  adminClockOffsetSec: number;
  /** The costs of generations, the newest last. */
  spending: SpendingRow[];
  /** The newest telemetry reports. */
  reports: { path: string; report: unknown }[];
}

export const secret = (prefix = '') => `${prefix}${randomBytes(24).toString('hex')}`;

/** A key that the gateways, Ark and DashScope all take, for trying the pages where keys are typed. */
export const practiceKey = 'sk-practice';

export const isKnownKey = (state: SiteState, given: string | undefined) =>
  given === practiceKey || state.apiKeys.some(({ key }) => key === given);

export function addApiKey(state: SiteState, userId: number, name: string, group = ''): void {
  const id = Math.max(0, ...state.apiKeys.map(key => key.id)) + 1;
  state.apiKeys.push({ id, userId, name, group, key: secret('sk-') });
}

export function addUser(state: SiteState, given: Partial<SiteUser> = {}): SiteUser {
  const id = 1000 + state.users.length + 1;
  const user: SiteUser = {
    id,
    username: `user${id}`,
    password: '',
    display_name: `用户 ${id}`,
    phone: '',
    email: '',
    wechat_id: '',
    role: 0,
    status: 1,
    quota: 0,
    used_quota: 0,
    aff_code: `T${id}`,
    created_time: Math.floor(Date.now() / 1000),
    ...given,
  };
  state.users.push(user);
  if (given.quota === undefined) addGift(state, user, `WELCOME-${id}`, 50_000_000);
  addApiKey(state, id, '初始令牌');
  return user;
}

/** The site as a newcomer finds it: an account to practise with, and a second one to inspect. */
export function createSiteState(): SiteState {
  const state: SiteState = {
    users: [],
    sessions: {},
    systemTokens: {},
    tickets: {},
    webSessions: {},
    apiKeys: [],
    scans: {},
    oauthStates: {},
    orders: {},
    faceSessions: {},
    klingVoices: {},
    arkAssets: {},
    favoriteStyles: {},
    recentStyles: {},
    referral: newReferralState(),
    madeVoices: {},
    voiceSlots: {},
    smsCodes: [],
    checkins: [],
    usedCodes: [],
    gifts: [],
    rebates: [],
    announcements: [],
    notifications: [],
    consents: [],
    isPhoneRequired: false,
    featureConfigs: {},
    adminClockOffsetSec: 0,
    spending: [],
    reports: [],
  };
  addUser(state, {
    username: 'lianxi',
    password: 'lianxi123',
    display_name: '练习账号',
    phone: '13800138000',
    wechat_id: 'wx-lianxi',
  });
  addUser(state, {
    username: 'beiyong',
    password: 'beiyong123',
    display_name: '备用账号',
    phone: '13900139000',
  });
  announce(state, welcome);
  return state;
}
