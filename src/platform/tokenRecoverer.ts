import type { AccountCredentials, HostResult } from '@/common/results';
import { emitTokenUpdated, onTokenUpdated } from './identity';

/** How a silent re-login ended; a success carries the account's fresh credentials. */
export type RecoveryAnswer = Pick<HostResult, 'success' | 'message'> & Partial<AccountCredentials>;

export interface TokenRecovererOptions {
  recover(): Promise<RecoveryAnswer>;
  emit?(credentials: AccountCredentials): void;
  subscribe?(listener: (credentials: AccountCredentials) => void): () => void;
  now?(): number;
  cooldownMs?: number;
}

/** The credentials of a successful recovery; nothing for any other answer. */
export function recoveredCredentials(answer: RecoveryAnswer | undefined): AccountCredentials | undefined {
  const { success, accountId, systemToken } = answer ?? {};
  return success && accountId && systemToken ? { accountId, systemToken } : undefined;
}

/**
 * Lets background services renew a rejected token without a storm of logins: one recovery at a time, none soon after
 * a failure, and none for a token that was refused again right after its renewal.
 */
export function createTokenRecoverer({
  recover,
  emit = emitTokenUpdated,
  subscribe = onTokenUpdated,
  now = Date.now,
  cooldownMs = 10_000,
}: TokenRecovererOptions) {
  let running: Promise<boolean> | undefined;
  let lastFailure = Number.NEGATIVE_INFINITY;
  let lastSuccess = Number.NEGATIVE_INFINITY;
  let lastToken: string | undefined;
  let exhausted = false;
  let suspended = false;
  let subscribed = false;

  function followRenewals() {
    if (subscribed) return;
    subscribed = true;
    subscribe(({ systemToken }) => {
      if (systemToken === lastToken) return;
      exhausted = false;
      lastSuccess = now();
    });
  }

  async function runRecovery(): Promise<boolean> {
    try {
      const credentials = recoveredCredentials(await recover());
      if (!credentials) throw new Error('the session was not renewed');
      lastSuccess = now();
      lastToken = credentials.systemToken;
      try {
        emit(credentials);
      } catch {
        // The token is renewed whether or not somebody listens.
      }
      return true;
    } catch {
      lastFailure = now();
      return false;
    }
  }

  return {
    /** Whether the call that was started at `requestedAt` and refused may be repeated. */
    async recoverOnce(requestedAt: number): Promise<boolean> {
      followRenewals();
      if (suspended) return false;
      if (requestedAt <= lastSuccess) return true;
      if (running) return running;
      if (exhausted) return false;
      if (requestedAt - lastSuccess < cooldownMs) {
        exhausted = true;
        return false;
      }
      if (now() - lastFailure < cooldownMs) return false;
      running = runRecovery().finally(() => {
        running = undefined;
      });
      return running;
    },

    reset(): void {
      exhausted = false;
      suspended = false;
      lastFailure = Number.NEGATIVE_INFINITY;
      lastSuccess = Number.NEGATIVE_INFINITY;
    },

    /** Refuses everybody until `reset`, and waits for a recovery that is under way. */
    async suspend(): Promise<void> {
      suspended = true;
      await running;
    },
  };
}

let recoverSession: () => Promise<RecoveryAnswer> = async () => ({ success: false });

/** The account room hands in its silent re-login when it loads. */
export function setSessionRecovery(recover: () => Promise<RecoveryAnswer>): void {
  recoverSession = recover;
}

/** The page's one gate for renewing a rejected token. */
export const tokenRecoverer = createTokenRecoverer({ recover: () => recoverSession() });

export const recoverIdentityOnce = (requestedAt: number): Promise<boolean> =>
  tokenRecoverer.recoverOnce(requestedAt);

export const resetIdentityRecovery = (): void => tokenRecoverer.reset();
