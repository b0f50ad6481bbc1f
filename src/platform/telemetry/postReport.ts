import { errorMessage } from '@/common/errors';
import { isRecord } from '@/common/isRecord';
import { AdminApiError, callAdminApi } from '../adminApi';
import { getPageInstallId } from '../installId';
import { platformHost } from '../platformHost';
import type { DeliveryFailure } from '../retryOutbox';

/** Answers the `data` of the back end's answer. On the desktop the host adds the installation's id. */
export async function postReport(
  kind: 'events' | 'incidents',
  body: object,
  refusal: string,
): Promise<Record<string, unknown>> {
  const install_id = platformHost.kind === 'web' ? getPageInstallId() : undefined;
  const answer = await callAdminApi('POST', `/api/telemetry/${kind}`, { ...body, install_id }, 'telemetry');
  const { success, error, code, data } = isRecord(answer) ? answer : ({} as Record<string, unknown>);
  if (success === false)
    throw new AdminApiError(errorMessage(error, refusal), code ? String(code) : undefined);
  return isRecord(data) ? data : {};
}

/** Only a report that the back end calls malformed is hopeless. */
export const classifyReportFailure = (error: unknown): DeliveryFailure =>
  error instanceof AdminApiError && /^(INVALID_|PAYLOAD_|HTTP_(400|413|422))/.test(error.code ?? '')
    ? 'fatal'
    : 'transient';
