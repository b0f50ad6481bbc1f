import { type ArkAssetCall, arkAssetActions } from '@/common/bridge/objectStorageApi';
import { createLog } from '@/common/log';
import type { ChannelRegistry } from '../channels';
import { sha256 } from '../cloud/signature';
import { exchange, jsonOf } from '../http/exchange';
import { resultOf } from '../resultOf';
import type { HostServices } from '../services';
import { signVolcengineRequest } from './volcengineSignature';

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
    const accessKeySecret = config?.accessKeySecret?.trim();
    if (!accessKeyId || !accessKeySecret) throw new Error('Missing AK/SK for ark asset call');
    const region = config.region?.trim() || usualRegion;

    const address = new URL(installation.arkAssets.replace('{Region}', region));
    address.search = String(new URLSearchParams({ Action: action, Version: version }));
    const text = JSON.stringify(body);
    const method = 'POST';
    const headers = { 'content-type': 'application/json' };
    const answer = await exchange(address, {
      method,
      headers: signVolcengineRequest(
        'ark',
        { method, address, headers, bodyHash: sha256(text) },
        { accessKeyId, accessKeySecret, region },
      ),
      body: text,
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
