import type { AdminApiRequest } from '@/common/bridge/adminApi';
import { errorCode, errorMessage } from '@/common/errors';
import { callAdminApi } from './adminApi';
import { readIdentity } from './identity';

interface Envelope<Data> {
  success?: boolean;
  data: Data;
  error?: string;
  code?: string;
}

const hostPrefix = '[adminApi] ';

const failure = (message: string, code?: string) => Object.assign(new Error(message), { code });

/**
 * A call to the marketplace's back end in the account's name. Fails with a text for the user, and a `code`: `unnamedCode`
 * for a refusal without one.
 */
export async function callMarketplaceApi<Data = unknown>(
  method: AdminApiRequest['method'],
  path: string,
  body: unknown = null,
  unnamedCode = 'MKT_BUSINESS_ERROR',
): Promise<Data> {
  const { identitySource, authToken, apiId } = readIdentity();
  const reply = await callAdminApi<Envelope<Data> | null>(method, path, body, identitySource, {
    authToken,
    apiId,
  }).catch(error => {
    // Whether it has arrived, nobody knows.
    if (errorCode(error) === 'NETWORK_ERROR')
      throw failure('网络连接中断，请检查网络后重试', 'NETWORK_ERROR');
    const message = errorMessage(error);
    throw message.startsWith(hostPrefix)
      ? failure(message.slice(hostPrefix.length), errorCode(error))
      : error;
  });
  if (reply?.success === true) return reply.data;
  const { error, code } = reply ?? {};
  throw failure(error || `请求失败${code ? `（${code}）` : ''}`, code || unnamedCode);
}
