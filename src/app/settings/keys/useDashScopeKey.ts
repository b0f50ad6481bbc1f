import { useState } from 'react';
import { useApiConfigStore } from '@/account/apiConfig';
import { isStorableKey } from '@/account/apiKeys';
import { isRefusedKey } from '@/account/keys/parloKey';
import { errorMessage } from '@/common/errors';
import { installationAddresses } from '@/common/installation';
import { toast } from '@/kit/dialogs/toast';
import { platformHost } from '@/platform/platformHost';
import { askToDeleteKey, type KeyVerdict, secretKeyPrefix, useKeyCheck } from './keyCheck';

/** DashScope has no list of models to ask for: it speaks one word instead. */
async function speakWith(key: string): Promise<KeyVerdict> {
  if (platformHost.kind === 'web') throw new Error('请在桌面版中测试阿里云百炼 API Key');
  const { success, data, statusCode, error } = await platformHost.http.apiProxyPost(
    `${installationAddresses().dashScopeBase}/api/v1/services/aigc/multimodal-generation/generation`,
    { Authorization: `Bearer ${key}`, 'Content-Type': 'application/json' },
    JSON.stringify({
      model: 'qwen3-tts-flash',
      input: { text: '测试', voice: 'Cherry', language_type: 'Chinese' },
    }),
  );
  if (isRefusedKey({ status: statusCode })) {
    throw new Error(
      `API Key 无效。请检查：1) 是否以 ${secretKeyPrefix} 开头 2) 是否为阿里云百炼平台的 API Key`,
    );
  }
  if (!success || !data) throw new Error(error || `HTTP ${statusCode ?? 'Unknown'}`);
  const reply = JSON.parse(data);
  if (reply.output?.audio?.url || reply.status_code === 200) return { ok: true, message: 'API Key 验证成功' };
  return { ok: false, message: `验证失败：${reply.code || reply.message || '未知错误'}` };
}

const format = `（格式：${secretKeyPrefix}xxx）`;

export function useDashScopeKey() {
  const { alibabaCloudApiKey, setAlibabaCloudApiKey } = useApiConfigStore.getState();
  const check = useKeyCheck();
  const [localAlibabaCloudKey, setLocalAlibabaCloudKey] = useState(alibabaCloudApiKey);
  const key = localAlibabaCloudKey.trim();
  const isWellFormed = key.startsWith(secretKeyPrefix) && isStorableKey(key);

  return {
    check: check.state,
    localAlibabaCloudKey,
    setLocalAlibabaCloudKey,
    handleSaveAlibabaCloudKey() {
      if (!key) return toast.warning('请输入API Key');
      if (!isWellFormed) return toast.warning(`API Key 格式不正确，请使用阿里云百炼平台的 API Key${format}`);
      setAlibabaCloudApiKey(key);
      check.markSaved();
      check.setTestResult({ ok: true, message: '已保存' });
    },
    async handleTestAlibabaCloudKey() {
      if (!key) return toast.warning('请先输入并保存API Key');
      if (!isWellFormed) return toast.warning(`请使用阿里云百炼 API Key${format}`);
      setAlibabaCloudApiKey(key);
      await check.run(() =>
        speakWith(key).catch(error => ({ ok: false, message: `网络错误：${errorMessage(error)}` })),
      );
    },
    async handleClearAlibabaCloudKey() {
      if (!(await askToDeleteKey('确定删除已保存的阿里云百炼 API Key 吗？'))) return;
      setAlibabaCloudApiKey('');
      setLocalAlibabaCloudKey('');
      check.setTestResult(undefined);
    },
  };
}

export type DashScopeKey = ReturnType<typeof useDashScopeKey>;
