import { sendWindowEvent } from '@/common/windowEvents';
import { Button } from '@/kit/controls/Button';
import { Banner } from '@/kit/status/Banner';
import { platformHost } from '@/platform/platformHost';
import { keyForm } from '../engines/dashScopeOrder';
import { useDashScopeKey } from '../shell/dashScopeKey';

/** Stands where nothing works without the user's own key, until there is one. */
export function DashScopeKeyBanner() {
  if (useDashScopeKey()) return null;
  // A browser keeps no keys of the user's own.
  if (platformHost.kind === 'web')
    return <Banner variant="warn">千问和 CosyVoice 要用你自己的密钥，只能在桌面版中使用</Banner>;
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
      请先在欢迎页面设置中配置{keyForm}
    </Banner>
  );
}
