import { sendWindowEvent } from '@/common/windowEvents';
import { Button } from '@/kit/controls/Button';
import { Banner } from '@/kit/status/Banner';
import { platformHost } from '@/platform/platformHost';
import { useDashScopeKey } from '../shell/dashScopeKey';

/** Stands where nothing works without the user's own key, until there is one. */
export function DashScopeKeyBanner() {
  if (useDashScopeKey()) return null;
  // A browser keeps no keys of the user's own.
  if (platformHost.kind === 'web')
    return <Banner variant="warn">千问和 CosyVoice 使用你自己的 API Key，只能在桌面版中使用</Banner>;
  const openSettings = () => sendWindowEvent('orvex_open_settings', { tab: 'api', provider: 'alibaba' });
  return (
    <Banner
      variant="warn"
      action={
        <Button variant="ghost" size="sm" onClick={openSettings}>
          去配置
        </Button>
      }
    >
      请先在「设置 › 阿里云百炼」中填写 API Key
    </Banner>
  );
}
