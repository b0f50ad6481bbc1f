/*
 * Keeps the draft of the Alibaba Cloud key and drives its saving, testing and deletion. Saving
 * stores the key without asking the service. Testing stores it first and then proves it, so the
 * key stays stored whatever the verdict.
 */
import { useState } from 'react';
import { useApiConfigStore } from '@/account/apiConfig';
import { isStorableKey } from '@/account/apiKeys';
import { toast } from '@/kit/dialogs/toast';
import { askToDeleteKey, secretKeyPrefix, useKeyCheck } from './keyCheck';
import { proveDashScopeKey } from './proveDashScopeKey';

const format = `（格式：${secretKeyPrefix}xxx）`;

export function useDashScopeKey() {
  const { alibabaCloudApiKey, setAlibabaCloudApiKey } = useApiConfigStore.getState();
  const check = useKeyCheck();
  const [localAlibabaCloudKey, setLocalAlibabaCloudKey] = useState(alibabaCloudApiKey);
  // Checks and storage use the trimmed text while the field keeps what was typed: ' sk-abc ' is
  // stored as 'sk-abc'.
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
      // Set by hand, as no check runs here; it also replaces the verdict on an earlier key.
      check.setTestResult({ ok: true, message: '已保存' });
    },
    async handleTestAlibabaCloudKey() {
      if (!key) return toast.warning('请先输入并保存API Key');
      if (!isWellFormed) return toast.warning(`请使用阿里云百炼 API Key${format}`);
      setAlibabaCloudApiKey(key);
      await check.run(() => proveDashScopeKey(key));
    },
    async handleClearAlibabaCloudKey() {
      if (!(await askToDeleteKey('确定删除已保存的阿里云百炼 API Key 吗？'))) return;
      setAlibabaCloudApiKey('');
      setLocalAlibabaCloudKey('');
      // The old verdict was about the key that has just been deleted.
      check.setTestResult(undefined);
    },
  };
}

export type DashScopeKey = ReturnType<typeof useDashScopeKey>;
