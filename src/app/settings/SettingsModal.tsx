import { AudioLines, CircleUser, History, Mountain, Settings, Sparkles } from 'lucide-react';
import type { ReactNode } from 'react';
import type { ApiProvider } from '@/account/apiConfig';
import { useAuthState } from '@/account/authState';
import type { SettingsTab } from '@/account/events';
import { sendWindowEvent } from '@/common/windowEvents';
import { GlobalModal, NavEntry } from '@/kit/dialogs/GlobalModal';
import { useFeature } from '@/platform/features/FeatureConfigProvider';
import { platformHost } from '@/platform/platformHost';
import { ArkSettingsPage } from './ark/ArkSettingsPage';
import { useArkSettings } from './ark/useArkSettings';
import { DashScopeKeyPage } from './keys/DashScopeKeyPage';
import { ParloKeyPage } from './keys/ParloKeyPage';
import { TavrelKeyPage } from './keys/TavrelKeyPage';
import { useParloTokens } from './keys/useParloTokens';
import { useProviderCredentials } from './keys/useProviderCredentials';
import { settingsGroups } from './pages';
import styles from './settings.module.css';

const settingsProviderList = [
  { id: 'parlo', label: '官方 API', icon: <Sparkles /> },
  { id: 'volcengine', label: '火山方舟', icon: <Mountain /> },
  { id: 'alibaba', label: '阿里云百炼', icon: <AudioLines /> },
  { id: 'tavrel', label: '旧版 API', icon: <History /> },
] as const;

export interface SettingsPlace {
  tab: SettingsTab;
  provider: ApiProvider;
}

interface SettingsModalProps {
  open: boolean;
  place: SettingsPlace;
  /** The user was sent here to type or paste one. */
  asksForKey: boolean;
  onGoTo(place: Partial<SettingsPlace>): void;
  onClose(): void;
}

/** The key pages, whose typed texts stay while the user looks at another page. */
function useKeyPages(): Partial<Record<ApiProvider, ReactNode>> {
  const { legacy, dashScope } = useProviderCredentials();
  return {
    parlo: <ParloKeyPage tokens={useParloTokens()} />,
    volcengine: <ArkSettingsPage ark={useArkSettings()} />,
    alibaba: <DashScopeKeyPage dashScope={dashScope} />,
    tavrel: <TavrelKeyPage legacy={legacy} />,
  };
}

export function SettingsModal({ open, place, asksForKey, onGoTo, onClose }: SettingsModalProps) {
  const isWeb = platformHost.kind === 'web';
  const allowed = useFeature('bottombar.providers.allowed');
  const providers = settingsProviderList.filter(
    ({ id }) => allowed.includes(id) && (!isWeb || id === 'parlo'),
  );
  const provider = isWeb ? 'parlo' : place.provider;
  const keyPages = useKeyPages();
  const isLoggedIn = useAuthState(state => Boolean(state.currentUser));
  const Page = settingsGroups.flatMap(group => group.pages).find(page => page.tab === place.tab)?.Page;

  function openAccountHub() {
    onClose();
    sendWindowEvent('orvex_open_account_hub', { section: 'overview' });
  }
  const entry = (label: string, icon: ReactNode, isCurrent: boolean, target: Partial<SettingsPlace>) => (
    <NavEntry key={label} isCurrent={isCurrent} onClick={() => onGoTo(target)}>
      {icon}
      {label}
    </NavEntry>
  );
  const nav = (
    <>
      <h4 className={styles.group}>API</h4>
      {providers.map(({ id, label, icon }) =>
        entry(label, icon, place.tab === 'api' && id === provider, { tab: 'api', provider: id }),
      )}
      {isLoggedIn && (
        <>
          <h4 className={styles.group}>账户</h4>
          <NavEntry isCurrent={false} onClick={openAccountHub}>
            <CircleUser />
            账户与权益 ↗
          </NavEntry>
        </>
      )}
      {settingsGroups.map(({ title, pages }) => [
        <h4 key={title} className={styles.group}>
          {title}
        </h4>,
        ...pages.map(({ tab, label, icon }) => entry(label, icon, tab === place.tab, { tab })),
      ])}
    </>
  );
  const title = (
    <span className={`cx-row ${styles.title}`}>
      <Settings aria-hidden />
      系统设置
    </span>
  );
  return (
    <GlobalModal
      open={open}
      onClose={onClose}
      title={title}
      nav={nav}
      width={960}
      height={640}
      scrimClosable={false}
      initialFocus={asksForKey ? 'input:not([type=file])' : undefined}
    >
      <div key={place.tab === 'api' ? `api-${provider}` : place.tab} className={styles.page}>
        {place.tab === 'api' ? keyPages[provider] : Page && <Page />}
      </div>
    </GlobalModal>
  );
}
