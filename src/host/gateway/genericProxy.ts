import { fetch, Headers, type Response } from 'undici';
import type { ProxyHeaders } from '@/common/bridge/gatewayApi';
import { isRecord } from '@/common/isRecord';
import { createLog } from '@/common/log';
import { redactUrl } from '@/common/redact';
import type { ProxyResponse } from '@/common/results';
import { bytesFromPayload } from '../bytesFromPayload';
import type { ChannelRegistry } from '../channels';
import { connections, networkFailureText } from '../http/exchange';
import { isFundPath } from './fundPaths';
import { userAgent } from './gateway';
import { multipartBody } from './multipart';

const log = createLog('ApiProxy');

/** Generation requests take minutes, and callers that name no time-out rely on this one. */
const defaultTimeoutMs = 30 * 60 * 1000;

/** Differences of the four channels: their name in the log, and their answers when a failure has no text. */
interface Kind {
  method: 'GET' | 'POST';
  name: string;
  logsAnswers?: boolean;
  logsErrors?: boolean;
  requestFailed: string;
  responseFailed: string;
}

const post: Kind = {
  method: 'POST',
  name: 'POST',
  logsAnswers: true,
  logsErrors: true,
  requestFailed: '网络请求失败',
  responseFailed: '网络响应处理失败',
};
const get: Kind = { ...post, method: 'GET', name: 'GET', logsAnswers: false };
const upload: Kind = {
  method: 'POST',
  name: 'UPLOAD',
  requestFailed: '文件上传请求失败',
  responseFailed: '文件上传代理失败',
};
const multipart: Kind = {
  ...post,
  name: 'multipart POST',
  requestFailed: 'multipart proxy request error',
  responseFailed: 'multipart proxy response error',
};

/**
 * The text for a request that failed before any answer. It names the host only, since keys travel in the rest of an
 * address.
 */
export async function describeNetworkFailure(address: string, message: string): Promise<string> {
  const host = URL.canParse(address) ? new URL(address).hostname : '';
  return host && !message.includes(host) ? `${message}（${host}）` : message;
}

/** The library's own refusals would show the address or a header's value, and with it a key. */
export function checkedAddress(address: string): URL {
  const url = URL.canParse(address) ? new URL(address) : undefined;
  if (url && /^https?:$/.test(url.protocol) && !url.username && !url.password) return url;
  throw new Error('请求地址无效');
}

export function usableHeaders(given: ProxyHeaders | undefined, contentType?: string): Headers {
  if (given && !isRecord(given)) throw new Error('请求头格式无效');
  const headers = new Headers({ 'User-Agent': userAgent });
  for (const [name, value] of Object.entries(given ?? {})) {
    if (typeof value !== 'string' || !value.trim()) continue;
    if (!/^[\t\x20-\x7e\x80-\xff]*$/.test(value)) throw new Error(`请求头 ${name} 含有无效字符`);
    headers.set(name, value);
  }
  if (contentType) headers.set('Content-Type', contentType);
  return headers;
}

function headersOf(response: Response): ProxyResponse['headers'] {
  const headers: Record<string, string | string[]> = Object.fromEntries(response.headers);
  const setCookie = response.headers.getSetCookie();
  if (setCookie.length > 0) headers['set-cookie'] = setCookie;
  return headers;
}

interface ProxyRequest {
  address: string;
  headers?: ProxyHeaders;
  /** Takes the place of a given `Content-Type`. */
  contentType?: string;
  body?: string | Buffer;
  timeoutMs?: unknown;
}

/**
 * The service has answered with a redirect, so it had the request and may be at work. Whatever went wrong afterwards
 * must not read as a request that never arrived or was refused: callers would pay for it again.
 */
const lostAfterRedirect = 'ECONNABORTED 服务已收到请求，但没能从它转去的地址取得结果';

/** One request to any address. The first of answer, time-out and failure decides; nothing comes after it. */
async function proxy(
  kind: Kind,
  { address, headers, contentType, body, timeoutMs }: ProxyRequest,
): Promise<ProxyResponse> {
  const ms = typeof timeoutMs === 'number' && timeoutMs > 0 ? timeoutMs : defaultTimeoutMs;
  const place = `${kind.name} ${redactUrl(address)}`;
  const giveUp = new AbortController();
  const timer = setTimeout(() => giveUp.abort(), ms);
  let head: Pick<ProxyResponse, 'statusCode' | 'headers'> | undefined;
  /** The methods of the request itself, and of each redirect that was followed. */
  const methods: string[] = [];
  const dispatcher = connections.compose(dispatch => (request, handler) => {
    methods.push(request.method);
    return dispatch(request, handler);
  });
  try {
    const response = await fetch(checkedAddress(address), {
      method: kind.method,
      headers: usableHeaders(headers, contentType),
      body,
      signal: giveUp.signal,
      dispatcher,
    });
    head = { statusCode: response.status, headers: headersOf(response) };
    const data = await response.text();
    if (kind.logsAnswers) log[response.ok ? 'info' : 'warn'](`${place} -> ${response.status}`);
    if (!response.ok && methods.at(-1) !== kind.method) return { success: false, error: lostAfterRedirect };
    return { success: response.ok, ...head, data };
  } catch (error) {
    if (giveUp.signal.aborted) {
      log.warn(`${place} 超时(${ms}ms)，中止请求`);
      return { success: false, error: `请求超时（${Math.round(ms / 1000)}s）` };
    }
    const text = networkFailureText(error, head ? kind.responseFailed : kind.requestFailed);
    if (head) {
      if (kind.logsErrors) log.warn(`${place} 响应错误 status=${head.statusCode}: ${text}`);
      return { success: false, ...head, error: text };
    }
    if (kind.logsErrors) log.warn(`${place} 请求错误: ${text}`);
    const reason = methods.length > 1 ? lostAfterRedirect : text;
    return { success: false, error: await describeNetworkFailure(address, reason) };
  } finally {
    clearTimeout(timer);
  }
}

export function registerGenericProxyHandlers(channels: ChannelRegistry): void {
  channels.handle('apiProxyPost', async (address, headers, body, timeoutMs) => {
    if (isFundPath(address)) {
      log.warn(`拒绝资金路径 POST: ${redactUrl(address)}`);
      return {
        success: false,
        error: '该接口不允许从客户端发起：提现等资金动作请前往Parlo站点完成',
      };
    }
    return proxy(post, { address, headers, body, timeoutMs });
  });

  channels.handle('apiProxyGet', (address, headers, timeoutMs) =>
    proxy(get, { address, headers, timeoutMs }),
  );

  channels.handle(
    'apiProxyUploadFile',
    async ({ url, fieldName = 'file', extraFields, timeoutMs, ...file }) => {
      if (!bytesFromPayload(file.buffer)) return { success: false, error: '无效的文件数据' };
      const content = multipartBody('----CorvaneComfy', extraFields, [{ fieldName, ...file }]);
      return proxy(upload, { address: url, ...content, timeoutMs });
    },
  );

  channels.handle('apiProxyPostMultipart', async ({ url, headers, fields, files }) =>
    proxy(multipart, { address: url, headers, ...multipartBody('----CorvaneGptImage', fields, files) }),
  );
}
