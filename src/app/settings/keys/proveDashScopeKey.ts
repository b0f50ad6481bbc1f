/*
 * Proves a key by requesting a very short speech synthesis and turns the outcome into a verdict. A
 * failed request comes back as `ok: false`, while the refusal on the web platform is thrown before
 * any request is made.
 */
import { humanizeErrorText } from '@/models/errors/errorText';
import { dashScopeUrl, httpClientDashscope } from '@/models/speech/dashScope';
import { isTransportError, statusOf } from '@/models/transport/errors';
import { platformHost } from '@/platform/platformHost';
import { type KeyVerdict, secretKeyPrefix } from './keyCheck';

/** DashScope has no list of models to ask for: it speaks one word instead. */
export async function proveDashScopeKey(key: string): Promise<KeyVerdict> {
  if (platformHost.kind === 'web') throw new Error('请在桌面版中测试阿里云百炼 API Key');
  try {
    await httpClientDashscope(dashScopeUrl('synthesis'), key, {
      model: 'qwen3-tts-flash',
      input: { text: '测试', voice: 'Cherry', language_type: 'Chinese' },
    });
    return { ok: true, message: 'API Key 验证成功' };
  } catch (error) {
    // A 401 gets hints about the key itself, other errors their humanized text. The network prefix
    // is decided separately, by the kind of error.
    const message =
      statusOf(error) === 401
        ? `API Key 无效。请检查：1) 是否以 ${secretKeyPrefix} 开头 2) 是否为阿里云百炼平台的 API Key`
        : humanizeErrorText(error);
    return { ok: false, message: isTransportError(error) ? `网络错误：${message}` : message };
  }
}
