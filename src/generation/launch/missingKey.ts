import { refuseWithoutKey } from '@/account/keys/requireGatewayKey';
import type { NodeMode } from '@/canvas/model/records';
import { sendWindowEvent } from '@/common/windowEvents';
import { confirmDialog } from '@/kit/dialogs/confirmDialog';
import { toast } from '@/kit/dialogs/toast';
import { platformHost } from '@/platform/platformHost';
import { apiProviderOptions } from '../catalogue/choices';
import { routeRun } from '../runner/modelAccess';

/** The nodes of a group are refused one after the other, and one question is enough. */
let isAsking = false;

async function offerSettings(provider: 'tavrel' | 'volcengine'): Promise<void> {
  if (isAsking) return;
  isAsking = true;
  const name = apiProviderOptions.find(({ id }) => id === provider)?.name;
  const goes = await confirmDialog({
    title: '还没有填写 API Key',
    message: `「${name}」通道的模型使用你自己的 API Key。请先在设置中填写，或改用官方通道的模型。`,
    confirmLabel: '去设置',
    danger: false,
  });
  isAsking = false;
  if (goes) sendWindowEvent('orvex_open_settings', { provider });
}

/** True when the key that pays for a model is missing; the user is then shown the way to it. */
export function refuseMissingKey(modelId: string, mode: NodeMode): boolean {
  const { used, keyProvider } = routeRun(modelId, mode);
  if (used.apiKey || !keyProvider) return false;
  if (keyProvider === 'parlo') toast.failure('不能生成', refuseWithoutKey());
  else if (platformHost.kind === 'web')
    toast.warning('网页版只能使用官方通道的模型，请换一个模型，或在桌面版中生成');
  else void offerSettings(keyProvider);
  return true;
}
