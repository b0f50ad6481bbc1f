import { messageOf, refuse } from '@/common/accountSite/answers';
import { isRecord } from '@/common/isRecord';
import { askBackEnd } from '../requests/backEnd';

/** A GET, or with a body a POST. Status 0: no answer arrived. */
export async function callSessionApi(
  path: string,
  body?: object,
): Promise<{ status: number; body: unknown }> {
  try {
    return await askBackEnd(body ? 'POST' : 'GET', `/api/session${path}`, body);
  } catch {
    return { status: 0, body: refuse('网络异常，请检查网络后重试') };
  }
}

/** A call that the back end relays to the account site. `body` is the site's answer, or why there is none. */
export async function callAccountSessionApi(
  method: string,
  path: string,
  body?: object,
): Promise<Record<string, unknown>> {
  try {
    const { ok, status, fields } = await askBackEnd(method, `/api/session/account${path}`, body);
    if (ok && fields.success === true && isRecord(fields.data)) return fields.data;
    return {
      statusCode: status,
      body: { ...refuse(messageOf(fields, `HTTP ${status}`)), code: fields.code },
    };
  } catch {
    return { statusCode: 0, body: refuse('网络请求失败') };
  }
}
