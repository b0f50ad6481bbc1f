import { readJsonSetting, settingsKeys, writeJsonSetting } from '@/common/settings';
import type { AccountUser, LoginRecord } from './records';

function isLoginRecord(value: unknown): value is LoginRecord {
  return (
    !!value &&
    typeof value === 'object' &&
    'isAuthenticated' in value &&
    value.isAuthenticated === true &&
    'user' in value &&
    !!value.user &&
    typeof value.user === 'object'
  );
}

/** The stored login; nothing when nobody is logged in or the record can't be read. */
export function readLoginRecord(): LoginRecord | undefined {
  return readJsonSetting<LoginRecord | undefined>(
    settingsKeys.login,
    value => isLoginRecord(value),
    undefined,
  );
}

export function writeLoginRecord(user: AccountUser): boolean {
  return writeJsonSetting(settingsKeys.login, { isAuthenticated: true, user } satisfies LoginRecord);
}
