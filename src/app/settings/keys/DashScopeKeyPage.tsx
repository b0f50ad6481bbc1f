import { Note } from '../pieces';
import { ApiKeyField, KeyTitle } from './ApiKeyField';
import { secretKeyPrefix } from './keyCheck';
import type { DashScopeKey } from './useDashScopeKey';

const consoleLink = { text: '访问控制台 →', href: 'https://bailian.console.aliyun.com/' };

export function DashScopeKeyPage({ dashScope }: { dashScope: DashScopeKey }) {
  return (
    <ApiKeyField
      {...dashScope.check}
      title={<KeyTitle>阿里云百炼 API Key</KeyTitle>}
      placeholder={secretKeyPrefix + 'x'.repeat(24)}
      testLabel="测试"
      saveLabel="保存"
      value={dashScope.localAlibabaCloudKey}
      onChange={dashScope.setLocalAlibabaCloudKey}
      onTest={dashScope.handleTestAlibabaCloudKey}
      onSave={dashScope.handleSaveAlibabaCloudKey}
      onDelete={dashScope.handleClearAlibabaCloudKey}
      note={<Note link={consoleLink}>用于 TTS 语音合成（Qwen3-TTS），仅存本地。</Note>}
    />
  );
}
