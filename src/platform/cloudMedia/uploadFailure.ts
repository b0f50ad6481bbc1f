export interface UploadFailure {
  status?: number;
  code?: string;
}

/** Terminal: trying again can't help. Quota: it can, once the user has made room. */
export type UploadFailureClass =
  { kind: 'terminal'; reason: string } | { kind: 'quota' } | { kind: 'transient' };

const quotaCodes = ['STORAGE_QUOTA_EXCEEDED', 'QUOTA_EXCEEDED'];
const terminalCodes = [
  'INVALID_PARAMS',
  'HASH_MISMATCH',
  'FILE_TOO_LARGE',
  'FILE_MISSING',
  'NOT_READABLE_MEDIUM',
];

/** Failures that aren't known to be hopeless are tried again: a 401 or 403 mostly means that a credential has run out. */
export function classifyUploadFailure({ status, code = '' }: UploadFailure): UploadFailureClass {
  if (quotaCodes.includes(code)) return { kind: 'quota' };
  if (terminalCodes.includes(code)) return { kind: 'terminal', reason: code };
  if (status === 413) return { kind: 'terminal', reason: 'FILE_TOO_LARGE' };
  if (status === 415 || status === 422) return { kind: 'terminal', reason: code || `HTTP_${status}` };
  return { kind: 'transient' };
}

/** How long a medium waits after a passing failure, by the number of failures before it. */
export const uploadRetryMs = (attempts: number): number => 1000 * Math.min(2 ** (attempts + 1), 300);

export const quotaRetryMs = 3_600_000;

/** A time that lies further away than any pause was stored while the clock was ahead. */
export const isUploadDue = ({ nextAt }: { nextAt: number }, now: number): boolean =>
  nextAt <= now || nextAt > now + quotaRetryMs;

/** Held by the window that sends an account's media. */
export const uploadLockName = (accountId: string): string => `tavrel-uploads:${accountId}`;
