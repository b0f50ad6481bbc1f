import { AdminApiError, callAdminApi } from '@/platform/adminApi';
import { readIdentity } from '@/platform/identity';

interface StyleAnswer<Data> {
  success?: boolean;
  data: Data;
  error?: string;
  code?: string;
}

/** A request of the style plaza in the user's name. It fails with a text for the user. */
export async function callStyleApi<Data = unknown>(
  method: Parameters<typeof callAdminApi>[0],
  path: string,
  body: unknown = null,
): Promise<Data> {
  const { identitySource, authToken, apiId } = readIdentity();
  const answer = await callAdminApi<StyleAnswer<Data> | null>(method, path, body, identitySource, {
    authToken,
    apiId,
  }).catch(error => {
    throw error instanceof AdminApiError
      ? new AdminApiError(error.message.replace(/^\[adminApi] /, ''), error.code)
      : error;
  });
  if (answer?.success === true) return answer.data;
  const { error, code } = answer ?? {};
  throw new AdminApiError(
    error || (code ? `请求失败（${code}）` : '请求失败'),
    code || 'STYLE_BUSINESS_ERROR',
  );
}
