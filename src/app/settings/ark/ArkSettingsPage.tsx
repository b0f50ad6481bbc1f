import { FileUp, Globe } from 'lucide-react';
import { Fragment, useState } from 'react';
import { isNoAddress, noAddressText } from '@/account/apiKeys';
import { installationAddresses } from '@/common/installation';
import { Button } from '@/kit/controls/Button';
import { FileButton } from '@/kit/controls/FileButton';
import { SegmentedControl } from '@/kit/controls/SegmentedControl';
import { TextField } from '@/kit/controls/TextField';
import { ApiKeyField, KeyTitle } from '../keys/ApiKeyField';
import { Note, Section } from '../pieces';
import styles from '../settings.module.css';
import { ContentModeration, OverseasStorage } from './OverseasSections';
import type { ArkSettings } from './useArkSettings';

const addressChoices = [
  { value: 'cn', label: '国内（火山引擎）' },
  { value: 'oversea', label: '海外（BytePlus）' },
  { value: 'custom', label: '自定义' },
] as const;

type AddressKind = (typeof addressChoices)[number]['value'];

function kindOf(endpoint: string): AddressKind {
  const { arkBase, arkOverseasBase } = installationAddresses();
  if (!endpoint || endpoint === arkBase) return 'cn';
  return endpoint === arkOverseasBase ? 'oversea' : 'custom';
}

const fileFields = ['apiKey', 'endpoint', 'tos', 'contentModeration', 'unmoderatedModels'];

export function ArkSettingsPage({ ark }: { ark: ArkSettings }) {
  const [picked, setPicked] = useState<AddressKind>();
  const kind = picked ?? kindOf(ark.endpoint);
  const isOverseas = kindOf(ark.endpoint) !== 'cn';
  const { arkBase, arkOverseasBase } = installationAddresses();
  const hint = { cn: arkBase, oversea: arkOverseasBase, custom: '' }[kind];
  const consolePage =
    kind === 'cn' ? 'https://console.volcengine.com/ark' : 'https://console.byteplus.com/ark';

  function pick(next: AddressKind) {
    setPicked(next);
    if (next !== 'custom') ark.handleCommitVolcengineEndpoint(next === 'cn' ? '' : arkOverseasBase);
  }
  async function importFile(file: File) {
    await ark.handleImportVolcengineConfig(file);
    setPicked(undefined);
  }

  return (
    <>
      {isOverseas && <ConfigImport onChoose={importFile} />}
      <ApiKeyField
        {...ark.check}
        title={<KeyTitle>火山方舟 API Key</KeyTitle>}
        placeholder="请填写火山方舟 API Key"
        testLabel="测试"
        saveLabel="保存"
        value={ark.apiKey}
        onChange={ark.setApiKey}
        onTest={ark.handleTestVolcengineApiKey}
        onSave={ark.handleSaveVolcengineApiKey}
        onDelete={ark.handleClearVolcengineApiKey}
        note={
          <Note link={{ text: '前往控制台 →', href: consolePage }}>
            用于官方 Seedance 2.0 / Fast 直连（仅存本地）。
          </Note>
        }
      />
      <Section
        title={
          <>
            <Globe aria-hidden />
            服务域名
          </>
        }
      >
        <div>
          <SegmentedControl aria-label="服务域名" options={addressChoices} value={kind} onChange={pick} />
        </div>
        {kind === 'custom' && (
          <div className="cx-row">
            <TextField
              className={styles.mono}
              aria-label="自定义域名"
              placeholder={arkBase}
              value={ark.endpoint}
              onChange={ark.setEndpoint}
              error={isNoAddress(ark.endpoint) && noAddressText}
            />
            <Button
              variant="secondary"
              disabled={isNoAddress(ark.endpoint)}
              onClick={() => ark.handleCommitVolcengineEndpoint(ark.endpoint)}
            >
              保存域名
            </Button>
          </div>
        )}
        <Note>
          {hint && (
            <>
              当前：<code>{hint}</code>；
            </>
          )}
          海外/自定义域名需含 <code>/api/v3</code> 路径。国内/海外切换<b>即时保存</b>
          ；自定义域名留空即视同国内，填写后点「保存域名」生效。
        </Note>
      </Section>
      {isOverseas && <OverseasStorage {...ark} />}
      {isOverseas && <ContentModeration {...ark} />}
    </>
  );
}

function ConfigImport({ onChoose }: { onChoose(file: File): void }) {
  return (
    <Section
      title={
        <>
          <FileUp aria-hidden />
          一键导入配置
        </>
      }
    >
      <FileButton accept=".yaml,.yml,.json" onChoose={onChoose}>
        选择配置文件（.yaml / .json）
      </FileButton>
      <Note>
        一份文件填齐 API Key、服务域名、TOS 存储与内容审核，字段：
        {fileFields.map((field, place) => (
          <Fragment key={field}>
            {place > 0 && ' / '}
            <code>{field}</code>
          </Fragment>
        ))}
        ； 域名缺省为海外（BytePlus），内容审核缺省关闭（须带 <code>unmoderatedModels</code> 映射）。
      </Note>
    </Section>
  );
}
