import {
  readJsonSetting,
  removeSetting,
  settingsKeys,
  writeJsonSetting,
  writeSetting,
} from '@/common/settings';
import type { AccountUser, LoginRecord, LoginUser } from './records';

function isLoginRecord(value: unknown): value is LoginRecord {
  if (!value || typeof value !== 'object') return false;
  const { isAuthenticated, user } = value as Partial<LoginRecord>;
  return isAuthenticated === true && !!user && typeof user === 'object';
}

/** The stored login; nothing when nobody is logged in or the record can't be read. */
export function readLoginRecord(): LoginRecord | undefined {
  return readJsonSetting<LoginRecord | undefined>(
    settingsKeys.login,
    value => isLoginRecord(value),
    undefined,
  );
}

/** Fails when the settings store is full: the login would be gone at the next start. */
export function writeLoginRecord(user: AccountUser): void {
  const written =
    // The other tabs hear of the login, and must find whose it is.
    writeSetting(settingsKeys.accountId, String(user.apiId)) &&
    writeJsonSetting(settingsKeys.login, { isAuthenticated: true, user } satisfies LoginRecord);
  if (!written) throw new Error('登录信息无法保存，请清理磁盘空间后重试');
  removeSetting(settingsKeys.autoLoginHeld);
}

export function removeLoginRecord(): void {
  removeSetting(settingsKeys.login);
  removeSetting(settingsKeys.accountId);
}

/** The site's user record as it is stored; its login token is a credential and stays out. */
export function toAccountUser(user: LoginUser, now = Date.now()): AccountUser {
  return {
    id: `api-${user.id}`,
    apiId: user.id,
    username: user.username ?? '',
    email: user.email ?? '',
    display_name: user.display_name ?? '',
    phone: user.phone,
    role: user.role ?? 0,
    status: user.status ?? 0,
    createdAt: now,
    quota: user.quota,
    used_quota: user.used_quota,
  };
}
