import { type ArkAssetCall, arkAssetActions } from '@/common/bridge/objectStorageApi';
import { createLog } from '@/common/log';
import type { ChannelRegistry } from '../channels';
import { exchange, jsonOf } from '../http/exchange';
import { resultOf } from '../resultOf';
import type { HostServices } from '../services';
import { signArkRequest } from './arkSignature';

const log = createLog('ArkAsset');

const version = '2024-01-01';
const usualRegion = 'ap-southeast-1';
const timeoutMs = 60_000;

/** Signed calls to the Ark platform's asset library, with the user's own keys. */
export function registerArkAssetHandler(
  channels: ChannelRegistry,
  { installation }: Pick<HostServices, 'installation'>,
): void {
  async function call({ action, body = {}, config }: ArkAssetCall): Promise<{ data: unknown }> {
    if (!arkAssetActions.includes(action)) throw new Error(`Unsupported action: ${action}`);
    const accessKeyId = config?.accessKeyId?.trim();
    const secretAccessKey = config?.accessKeySecret?.trim();
    if (!accessKeyId || !secretAccessKey) throw new Error('Missing AK/SK for ark asset call');
    const region = config.region?.trim() || usualRegion;

    const address = new URL(installation.arkAssets.replace('{Region}', region));
    address.search = String(new URLSearchParams({ Action: action, Version: version }));
    const request = { method: 'POST', body: JSON.stringify(body) };
    const answer = await exchange(address, {
      ...request,
      headers: signArkRequest({ ...request, address }, { accessKeyId, secretAccessKey, region }),
      timeoutMs,
      idleTimeout: { ms: timeoutMs, message: '请求超时，请检查网络后重试' },
    });
    const { statusCode } = answer;
    if (statusCode >= 200 && statusCode < 300) return { data: jsonOf(answer) };
    throw new Error(`HTTP ${statusCode}: ${answer.body.toString('utf8').slice(0, 500)}`);
  }

  channels.handle(
    'arkAssetCall',
    resultOf(call, {
      fallback: 'ark asset call failed',
      report: error => log.error('call failed:', error),
    }),
  );
}
