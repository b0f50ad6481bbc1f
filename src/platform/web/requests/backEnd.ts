import { isRecord } from '@/common/isRecord';
import { apiFetch } from '../../apiFetch';

export interface BackEndAnswer {
  status: number;
  ok: boolean;
  /** The parsed answer; null when it is no JSON. */
  body: unknown;
  /** The body's fields, if it has any. */
  fields: Record<string, unknown>;
}

export async function readAnswer(response: Response): Promise<BackEndAnswer> {
  const text = await response.text();
  let body: unknown = null;
  try {
    body = JSON.parse(text);
  } catch {
    // A proxy's error page, or nothing at all: the status has to tell.
  }
  return { status: response.status, ok: response.ok, body, fields: isRecord(body) ? body : {} };
}

/** Sends JSON to the web back end. Fails only when no answer arrives. */
export async function askBackEnd(
  method: string,
  path: string,
  body?: unknown,
  timeoutMs = 0,
): Promise<BackEndAnswer> {
  const content = body != null && {
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify(body),
  };
  return readAnswer(await apiFetch(path, { method, ...content }, timeoutMs));
}

export type HttpFailure = Error & { status?: number; code?: string };

export const httpFailure = (message: string, status: number, code?: string): HttpFailure =>
  Object.assign(new Error(message), { status }, code ? { code } : {});
