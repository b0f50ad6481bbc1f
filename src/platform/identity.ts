import { codedError } from '@/common/errors';
import type { AccountCredentials, AccountIdentity } from '@/common/results';
import { credentialNames, readSetting, settingsKeys } from '@/common/settings';
import { onWindowEvent, sendWindowEvent } from '@/common/windowEvents';
import { readCredential } from './credentials';
import './events';

/** The account id as stored at login; empty when nobody is logged in. */
export const readAccountId = (): string => readSetting(settingsKeys.accountId)?.trim() ?? '';

/** Browser edition: the local data are still another account's than the login's, until the user has given them up. */
export function holdsDataOfOtherAccount(accountId = readAccountId()): boolean {
  const owner = readSetting(settingsKeys.browserOwner);
  return owner !== null && owner !== accountId;
}

/** What the account site's user API asks for, as it is stored now; a value that is missing is empty. */
export const readAccountCredentials = (): AccountCredentials => ({
  accountId: readAccountId(),
  systemToken: readCredential(credentialNames.systemToken).trim(),
});

/** Whether anything can be asked in an account's name. */
export const isAccountFeatureEnabled = (): boolean => Object.values(readAccountCredentials()).every(Boolean);

/** Names the caller to the admin back end: the gateway key, else the account id; empty when there is neither. */
export const readIdentitySource = (): string =>
  readCredential(credentialNames.gatewayKey).trim() || readAccountId();

/** Who calls the admin back end. Fails with the code "NO_IDENTITY" when nobody is logged in. */
export function readIdentity(): AccountIdentity {
  const apiId = readAccountId();
  const authToken = readCredential(credentialNames.systemToken).trim();
  const identitySource = readIdentitySource();
  if (!identitySource || !authToken || !apiId) throw codedError('NO_IDENTITY', '未登录');
  return { identitySource, authToken, apiId };
}

/** For work that belongs to one account: its requests must never go out under the next one's login. */
export const ownerIdentity = (owner: string) => (): AccountIdentity => {
  const identity = readIdentity();
  if (identity.apiId !== owner) throw codedError('NO_IDENTITY', '账号已变');
  return identity;
};

/** Tells the page that the account's system token was renewed. */
export function emitTokenUpdated(credentials: AccountCredentials): void {
  try {
    sendWindowEvent('tavrel:token-updated', credentials);
  } catch {
    // The new token is stored already: a failed announcement must not fail its renewal.
  }
}

export function onTokenUpdated(listener: (credentials: AccountCredentials) => void): () => void {
  return onWindowEvent('tavrel:token-updated', credentials => {
    if (credentials) listener(credentials);
  });
}
