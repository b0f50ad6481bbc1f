/*
 * Fetches a published list and hands it to `store` when it's new. The known `etag` goes along with
 * the request, and a 304 ends the work before the body is awaited. Failures in asking, reading,
 * parsing, checking or storing are logged and returned as `changed: false` with a reason, so
 * callers get an outcome instead of an exception.
 */
import type { z } from 'zod';
import { errorMessage } from '@/common/errors';
import { askDistribution } from './distribution';

export interface SyncOutcome {
  changed: boolean;
  /** Why it failed. What was there before stays. */
  reason?: string;
}

export interface SyncOptions {
  homeDir: string;
  baseUrl: string;
  appVersion: string;
  log(text: string): void;
}

/** Keeps a list that the server publishes. `store` gets a new one; one that has stayed the same costs one request. */
export async function syncList<List>(
  name: 'skills' | 'experts',
  { url, etag, schema, log }: { url: URL; etag?: string; schema: z.ZodType<List>; log(text: string): void },
  store: (list: List) => Promise<void>,
): Promise<SyncOutcome> {
  const fail = (reason: string): SyncOutcome => {
    log(`${name} 同步失败：${reason}`);
    return { changed: false, reason };
  };
  let answer: Awaited<ReturnType<typeof askDistribution>>;
  try {
    answer = await askDistribution(url, { etag });
  } catch (error) {
    return fail(`请求失败：${errorMessage(error)}`);
  }
  const { status, contentType } = answer;
  if (status === 304) return { changed: false };
  if (status < 200 || status > 299) return fail(`HTTP ${status}`);
  let body: string;
  try {
    body = await answer.body;
  } catch (error) {
    return fail(`读取响应体失败：${errorMessage(error)}`);
  }
  let value: unknown;
  try {
    value = JSON.parse(body);
  } catch (error) {
    // An HTML page is told by its content type or by a body that starts with `<`, and gets a
    // clearer message than a syntax error would.
    const isPage = contentType.includes('html') || body.trimStart().startsWith('<');
    return fail(
      isPage
        ? '服务器返回了网页而不是数据，接口可能还没有开通'
        : `响应体不是合法 JSON：${errorMessage(error)}`,
    );
  }
  const parsed = schema.safeParse(value);
  // The first issue is enough to find the place: a path of `['skills', 0, 'name']` is logged as
  // `skills.0.name`.
  if (!parsed.success)
    return fail(`报文形状不对：${parsed.error.issues[0]?.path.join('.')} ${parsed.error.issues[0]?.message}`);
  try {
    await store(parsed.data);
    // Reached only once `store` has resolved, so true means that the new list is in place.
    return { changed: true };
  } catch (error) {
    return fail(errorMessage(error));
  }
}
