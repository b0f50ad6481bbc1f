import { errorMessage } from '@/common/errors';
import { createLog } from '@/common/log';
import { publicAdminApi } from '../adminApi';
import { platformHost } from '../platformHost';
import { mergeWithCache, setCurrentConfigs } from './currentConfigs';
import { cacheFeatureConfigs, type DeliveredConfigs } from './mergeConfigs';

const MIN_INTERVAL_MS = 60_000;

const log = createLog('feature-config');
const diagnostics = createLog('诊断/feature-config');

/** Where the request goes; only the host knows the desktop edition's address. */
const describeAddress = () => (platformHost.kind === 'web' ? location.origin : '由主机配置');

function reportFailure(error: unknown): void {
  const { code, name } = (error ?? {}) as { code?: unknown; name?: unknown };
  const facts = `地址=${describeAddress()} | 错误码=${code ?? '(无)'} | 消息=${errorMessage(error)} | 名称=${name ?? '(无)'}`;
  diagnostics.error(`❌ 拉取失败 | ${facts}`);
  diagnostics.error('完整错误对象：', error);
  log.warn('refresh failed:', error);
}

/** Fetches the back end's values. One fetch at a time; a failed one changes nothing. */
export function createConfigRefresher({ now = Date.now } = {}) {
  let userId: unknown;
  let lastSuccess = 0;
  let running: Promise<void> | undefined;

  async function fetchConfigs(): Promise<void> {
    const address = describeAddress();
    diagnostics.info(
      '开始拉取',
      `地址=${address} | 环境=${address.includes('-test') ? '测试' : '正式'}`,
      `| adminApi=${typeof platformHost.http.adminApi === 'function'} | 用户=${userId ?? '(无)'}`,
    );
    const query = Number.isFinite(userId) ? `?user_id=${userId}` : '';
    const answer = await publicAdminApi<{ configs?: unknown } | null>('GET', `/api/feature-configs${query}`);
    if (!answer || typeof answer.configs !== 'object') throw new Error('feature-configs invalid shape');
    const received = answer.configs as DeliveredConfigs | null;
    const merged = mergeWithCache(received);
    const previews = [received?.['koubo.voicePreviews'], merged['koubo.voicePreviews']];
    diagnostics.info(
      '拉取成功',
      `键数=${Object.keys(received ?? {}).length}`,
      'koubo.voicePreviews',
      previews,
    );
    setCurrentConfigs(merged);
    cacheFeatureConfigs(received ?? {});
    lastSuccess = now();
  }

  async function refresh(force = false): Promise<void> {
    if (!force && now() - lastSuccess < MIN_INTERVAL_MS) return;
    running ??= fetchConfigs()
      .catch(reportFailure)
      .finally(() => {
        running = undefined;
      });
    return running;
  }

  return {
    refresh,
    /** The back end may switch features for single users. */
    async setUserId(id: unknown): Promise<void> {
      if (id === userId) return;
      userId = id;
      // The request that is under way was made for another user.
      await running;
      await refresh(true);
    },
  };
}
