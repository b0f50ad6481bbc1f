/*
 * Carries out the app's proxy calls with the browser's own requests. The members of
 * gatewayRequests bring their arguments into one form, with formOf and fileOf building the
 * multipart bodies, and passThrough sends them. An HTTP error is still an answer, with its status,
 * text and headers; a result without a statusCode means that sending the request or reading its
 * answer failed.
 */
import type { MultipartFile, ProxyHeaders } from '@/common/bridge/gatewayApi';
import { errorMessage } from '@/common/errors';
import type { ProxyResponse } from '@/common/results';
import { announceEndedSession, apiFetch } from '../../apiFetch';
import type { HttpFacet } from '../../platformHost';

interface PassThrough {
  url: string;
  headers?: ProxyHeaders;
  /** With one the request is a POST. */
  body?: BodyInit;
  /**
   * Zero counts as not given: it leads to the usual thirty minutes, not to an instant abort.
   */
  timeoutMs?: number;
}

/** As on the desktop: some models answer with the result itself. */
const usualTimeoutMs = 30 * 60 * 1000;

/** The gateway answers on the page's own origin, where the back end puts the account's key in the marker's place. */
async function passThrough({
  url,
  headers = {},
  body,
  timeoutMs = usualTimeoutMs,
}: PassThrough): Promise<ProxyResponse> {
  // Noted before the request, because a connection lost on the way doesn't prove that nothing was
  // sent. Only a page that was offline from the start reports the disconnected error.
  const wasOffline = !navigator.onLine;
  try {
    // Headers with a missing or blank value are left out, as fetch would otherwise send them as
    // "undefined" or empty.
    const init = {
      method: body === undefined ? 'GET' : 'POST',
      headers: Object.entries(headers).filter((header): header is [string, string] => !!header[1]?.trim()),
      body,
      signal: AbortSignal.timeout(timeoutMs || usualTimeoutMs),
    };
    // A relative address is resolved against the page. Paths under /api/ on the page's own origin
    // go through apiFetch without the origin; everything else goes to fetch with the address as
    // given.
    const { origin, pathname, search } = new URL(url, location.href);
    const isBackEnd = origin === location.origin && pathname.startsWith('/api/');
    const response = await (isBackEnd ? apiFetch(pathname + search, init) : fetch(url, init));
    // A 401 from another origin says nothing about this page's session, so it is only passed on as
    // an answer.
    if (response.status === 401 && !isBackEnd && origin === location.origin)
      await announceEndedSession(response);
    return {
      success: response.ok,
      statusCode: response.status,
      data: await response.text(),
      headers: Object.fromEntries(response.headers),
    };
  } catch (failure) {
    // The browser itself never says that nothing was sent, and so nothing charged.
    const error = wasOffline ? 'net::ERR_INTERNET_DISCONNECTED' : errorMessage(failure, '网络请求失败');
    return { success: false, error };
  }
}

const fileOf = ({ buffer, fileName, mimeType }: Omit<MultipartFile, 'fieldName'>) =>
  new File([buffer as BlobPart], fileName, { type: mimeType });

/**
 * Appending keeps entries that share a name, so several files can go under one field.
 */
function formOf(entries: (readonly [name: string, value: string | File])[]): FormData {
  const form = new FormData();
  for (const [name, value] of entries) form.append(name, value);
  return form;
}

export const gatewayRequests = {
  // The empty default keeps a call without a body a POST, since passThrough sends a GET when the
  // body is undefined.
  apiProxyPost: (url, headers, body = '', timeoutMs) => passThrough({ url, headers, body, timeoutMs }),
  apiProxyGet: (url, headers, timeoutMs) => passThrough({ url, headers, timeoutMs }),
  apiProxyUploadFile: ({ url, fieldName = 'file', extraFields = {}, timeoutMs, ...file }) =>
    passThrough({
      url,
      timeoutMs,
      body: formOf([[fieldName, fileOf(file)], ...Object.entries(extraFields)]),
    }),
  // The headers shouldn't name a Content-Type: fetch adds the one with the multipart boundary only
  // when none is set.
  apiProxyPostMultipart({ url, headers, fields = {}, files }) {
    const attached = files.map(file => [file.fieldName, fileOf(file)] as const);
    return passThrough({ url, headers, body: formOf([...Object.entries(fields), ...attached]) });
  },
} satisfies Partial<HttpFacet>;
