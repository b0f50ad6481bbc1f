/*
 * Renders the settings of the older API: a field where its key is typed, tested and saved, and
 * below it the endpoint that the key is sent to. The key's state and handlers all come in through
 * `legacy`. The endpoint section keeps a draft of its own and writes it to the API config store on
 * a button press. The probe of the legacy key reads the endpoint from that store, so an edited
 * endpoint counts for a test only once it is saved.
 */
import { Globe } from 'lucide-react';
import { useState } from 'react';
import { useApiConfigStore } from '@/account/apiConfig';
import { isNoAddress, noAddressText } from '@/account/apiKeys';
import { Button } from '@/kit/controls/Button';
import { TextField } from '@/kit/controls/TextField';
import { Badge } from '@/kit/status/Badge';
import { useFlash } from '@/kit/useFlash';
import { productBase } from '@/models/contract/endpoints';
import { Note, Section } from '../pieces';
import styles from '../settings.module.css';
import { ApiKeyField, KeyTitle } from './ApiKeyField';
import { formatWarningFor } from './keyCheck';
import type { TavrelLegacyKey } from './useTavrelLegacyKey';

export function TavrelKeyPage({ legacy }: { legacy: TavrelLegacyKey }) {
  return (
    <>
      <ApiKeyField
        {...legacy.check}
        title={<KeyTitle>旧版 API 令牌</KeyTitle>}
        value={legacy.manualKeyInput}
        onChange={legacy.setManualKeyInput}
        onTest={legacy.handleTestManualKey}
        onSave={legacy.handleSaveManualKey}
        formatWarning={formatWarningFor('旧版 API Key', legacy.manualKeyInput, legacy.check)}
        note={
          <Note link={{ text: '访问官网 →', href: productBase() }}>
            手动输入 API Key（仅存本地，适用于第三方 Key）。
          </Note>
        }
      />
      <Endpoint />
    </>
  );
}

/**
 * Reads the store without subscribing, so the draft takes the stored value at mount and after a
 * save, and no change from elsewhere overwrites what is being typed.
 */
const storedEndpoint = () => useApiConfigStore.getState().tavrelApiEndpoint;

function Endpoint() {
  const [endpoint, setEndpoint] = useState(storedEndpoint);
  const [saved, markSaved] = useFlash(2000);
  // Stored, it would silently become the default gateway, which would then get a third party's key.
  const isWrong = isNoAddress(endpoint);
  // Serves both buttons. The reset passes an empty string instead of the draft, so it stays
  // enabled while the draft is no address.
  function save(value: string) {
    useApiConfigStore.getState().setTavrelApiEndpoint(value);
    // Shows what the store now holds, not `value`, so the field matches the stored form should the
    // setter change it.
    setEndpoint(storedEndpoint());
    markSaved();
  }
  return (
    <Section
      title={
        <>
          <Globe aria-hidden />
          API 端点
          <Badge tone="status" status="warn">
            即将下架
          </Badge>
        </>
      }
    >
      <TextField
        className={styles.mono}
        aria-label="API 端点"
        placeholder={`例如 ${productBase()}`}
        value={endpoint}
        onChange={setEndpoint}
        error={isWrong && noAddressText}
      />
      <div className={styles.pair}>
        <Button disabled={isWrong} onClick={() => save(endpoint)}>
          {saved ? '已保存' : '保存端点配置'}
        </Button>
        <Button variant="secondary" onClick={() => save('')}>
          恢复默认
        </Button>
      </div>
      <Note>旧版 API 端点。留空使用默认值。</Note>
    </Section>
  );
}
