import { ChevronDown, Globe, MessagesSquare, Palette, Settings, Store, Wallet } from 'lucide-react';
import { Suspense, useState } from 'react';
import { useAuthState } from '@/account/authState';
import { accountSiteBaseUrl, registrationPage } from '@/account/site';
import { sendWindowEvent } from '@/common/windowEvents';
import { BrandMark } from '@/kit/BrandMark';
import { Button } from '@/kit/controls/Button';
import { LateDialogFailure, LateNothing } from '@/kit/late/LateFailure';
import { latePart } from '@/kit/late/latePart';
import { usePopoverButton } from '@/kit/overlays/usePopoverButton';
import { useHeard } from '@/kit/useHeard';
import { platformHost } from '@/platform/platformHost';
import { WindowControls } from '../../titleBar/WindowControls';
import { dragWindow, toggleMaximized } from '../../titleBar/windowDrag';
import { ThemeMenu, useThemeLabel } from './ThemeMenu';
import { TutorialsEntry } from './TutorialsEntry';
import styles from './titleBar.module.css';
import { useAppVersion } from './useAppVersion';

const AccountMenu = latePart(async () => (await import('./AccountMenu')).AccountMenu);
const NoticeEntries = latePart(async () => (await import('./NoticeEntries')).NoticeEntries, LateNothing);
const ContactModal = latePart(async () => (await import('./ContactModal')).ContactModal, LateDialogFailure);

/** Opens a web page in the system's browser. */
const openPage = (address: string) => window.open(address, '_blank', 'noopener,noreferrer');

/** The home's own bar: the window's buttons, and below them the ways out of the studio and into the account. */
export function HomeTitleBar({ onLogIn }: { onLogIn: () => void }) {
  const { currentUser } = useAuthState();
  const version = useAppVersion();
  const isMac = platformHost.shell.platform === 'darwin';
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: windows are moved and resized by the system's own keys.
    <header
      className={`${styles.bar} ${isMac ? 'is-mac' : 'is-win'}`}
      onPointerDown={dragWindow}
      onDoubleClick={toggleMaximized}
    >
      <div className={styles.window}>
        <BrandMark size={18} />
        <span className="tb-product">Tavrel</span>
        <span className={styles.version}>CORVANE{version && ` · v${version}`}</span>
        <span className="tb-space" />
        <WindowControls closeMode="direct" />
      </div>
      <nav className={styles.entries}>
        <ContactEntry />
        <Button
          variant="ghost"
          size="sm"
          iconLeft={<Globe />}
          title="访问API网站"
          onClick={() => openPage(accountSiteBaseUrl())}
        >
          API网站
        </Button>
        <TutorialsEntry />
        {!currentUser && platformHost.capabilities.payments && (
          <Button
            variant="ghost"
            size="sm"
            iconLeft={<Wallet />}
            title="账户充值"
            onClick={() => sendWindowEvent('orvex_open_topup')}
          >
            充值
          </Button>
        )}
        <Suspense>
          <NoticeEntries />
        </Suspense>
        <PlazaEntry />
        <span className="tb-space" />
        <ThemeEntry />
        <Button
          variant="ghost"
          size="sm"
          iconLeft={<Settings />}
          title="系统设置"
          onClick={() => sendWindowEvent('orvex_open_settings')}
        >
          设置
        </Button>
        {currentUser ? (
          <Suspense>
            <AccountMenu key={currentUser.apiId} user={currentUser} />
          </Suspense>
        ) : (
          <>
            <Button size="sm" onClick={onLogIn}>
              登录
            </Button>
            <Button
              variant="ghost"
              size="sm"
              title="外链到Tavrel官网注册"
              onClick={() => openPage(registrationPage())}
            >
              注册 ↗
            </Button>
          </>
        )}
      </nav>
    </header>
  );
}

function PlazaEntry() {
  if (!useHeard('orvex_open_prompt_plaza')) return null;
  return (
    <Button
      variant="ghost"
      size="sm"
      iconLeft={<Store />}
      title="创作广场"
      onClick={() => sendWindowEvent('orvex_open_prompt_plaza')}
    >
      创作广场
    </Button>
  );
}

function ContactEntry() {
  const [open, setOpen] = useState<boolean>();
  return (
    <>
      <Button
        variant="ghost"
        size="sm"
        iconLeft={<MessagesSquare />}
        title="官方群"
        onClick={() => setOpen(true)}
      >
        官方群
      </Button>
      {open !== undefined && (
        <Suspense>
          <ContactModal open={open} onClose={() => setOpen(false)} />
        </Suspense>
      )}
    </>
  );
}

function ThemeEntry() {
  const { button, popover } = usePopoverButton('menu');
  const label = useThemeLabel();
  return (
    <>
      <Button
        {...button}
        variant="ghost"
        size="sm"
        className={styles.theme}
        iconLeft={<Palette />}
        iconRight={<ChevronDown />}
        title="切换主题"
      >
        {label}
      </Button>
      <ThemeMenu {...popover} />
    </>
  );
}
