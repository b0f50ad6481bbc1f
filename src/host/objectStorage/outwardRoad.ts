import { type Dispatcher, EnvHttpProxyAgent } from 'undici';
import { createLog } from '@/common/log';
import { ObjectStorageError } from '../cloud/cosStorage';
import { connections } from '../http/exchange';

const log = createLog('COS');

const namesProxy = (environment: NodeJS.ProcessEnv) =>
  Object.entries(environment).some(([name, value]) => value && /^https?_proxy$/i.test(name));

/**
 * Sends through the HTTP proxy that the environment names. Such settings often outlive their proxy: where it fails and
 * the direct road works, that one is taken from then on.
 */
export function createOutwardRoad(environment = process.env) {
  let proxy = namesProxy(environment) ? new EnvHttpProxyAgent({ pipelining: 0 }) : undefined;

  return async function sendOutward<Result>(send: (road: Dispatcher) => Promise<Result>): Promise<Result> {
    if (!proxy) return send(connections);
    try {
      return await send(proxy);
    } catch (error) {
      // With a status, the storage itself has answered.
      if (!(error instanceof ObjectStorageError) || error.status) throw error;
      log.warn('环境变量代理不可用，改直连重试', error);
      const result = await send(connections);
      proxy = undefined;
      return result;
    }
  };
}
