import { maskSecrets } from './redact';

/** The text of whatever was thrown; `fallback` when it has none. */
export function errorMessage(error: unknown, fallback = ''): string {
  if (error instanceof Error) return error.message || fallback;
  if (typeof error === 'string') return error || fallback;
  if (error && typeof error === 'object' && 'message' in error && typeof error.message === 'string') {
    return error.message || fallback;
  }
  return error === undefined || typeof error === 'object' ? fallback : String(error);
}

/** An error that callers tell apart by its code. */
export const codedError = (code: string, message: string): Error & { code: string } =>
  Object.assign(new Error(message), { code });

/** The failure of a larger step, which is named in front. */
export function failedAt(step: string, cause: unknown): Error {
  // biome-ignore lint/plugin: this is the way that it names
  const error = new Error(`${step}：${errorMessage(cause) || '未知原因'}`, { cause });
  const { status } = (cause ?? {}) as { status?: unknown };
  return typeof status === 'number' ? Object.assign(error, { status }) : error;
}

/** The code of whatever was thrown, if it has one. */
export function errorCode(error: unknown): string | undefined {
  const { code } = (error ?? {}) as { code?: unknown };
  return typeof code === 'string' ? code : undefined;
}

/** For a log line. It is masked before it is cut, since the log wouldn't know half a secret. */
export const errorExcerpt = (error: unknown, length: number): string =>
  maskSecrets(errorMessage(error)).slice(0, length);
