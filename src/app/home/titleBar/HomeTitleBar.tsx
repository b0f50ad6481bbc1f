/*
 * Draws the title bar of the home in two rows: brand, version and window controls above, entries
 * below. An entry either opens a web page in the system's browser, sends a window event for a
 * listener elsewhere to act on, or opens an overlay that it keeps itself. The signed-in user
 * decides how the row ends: with the account menu, or with the login button and the registration
 * link.
 */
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
import { BarEntry } from './BarEntry';
import { ThemeMenu, useThemeLabel } from './ThemeMenu';
import { TutorialsEntry } from './TutorialsEntry';
import styles from './titleBar.module.css';
import { useAppVersion } from './useAppVersion';

/**
 * A dynamic import yields a whole module, so each loader picks the named export from it. A part
 * may suspend while it loads, hence the Suspense around each use: without a near boundary, one
 * loading part would hide more than itself.
 */
const AccountMenu = latePart(async () => (await import('./AccountMenu')).AccountMenu);
const NoticeEntries = latePart(async () => (await import('./NoticeEntries')).NoticeEntries, LateNothing);
const ContactModal = latePart(async () => (await import('./ContactModal')).ContactModal, LateDialogFailure);

/** Opens a web page in the system's browser. */
const openPage = (address: string) => window.open(address, '_blank', 'noopener,noreferrer');

/** The home's own bar: the window's buttons, and below them the ways out of the studio and into the account. */
export function HomeTitleBar({ onLogIn }: { onLogIn: () => void }) {
  // Also decides on the top-up entry, which shows only while nobody is signed in and the host has
  // payments.
  const { currentUser } = useAuthState();
  const version = useAppVersion();
  // Only chooses the class: every platform but darwin gets `is-win`.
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
        <BarEntry iconLeft={<Globe />} title="访问API网站" onClick={() => openPage(accountSiteBaseUrl())}>
          API网站
        </BarEntry>
        <TutorialsEntry />
        {!currentUser && platformHost.capabilities.payments && (
          <BarEntry
            iconLeft={<Wallet />}
            title="账户充值"
            onClick={() => sendWindowEvent('orvex_open_topup')}
          >
            充值
          </BarEntry>
        )}
        <Suspense>
          <NoticeEntries />
        </Suspense>
        <PlazaEntry />
        <span className="tb-space" />
        <ThemeEntry />
        <BarEntry
          iconLeft={<Settings />}
          title="系统设置"
          onClick={() => sendWindowEvent('orvex_open_settings')}
        >
          设置
        </BarEntry>
        {currentUser ? (
          <Suspense>
            <AccountMenu key={currentUser.apiId} user={currentUser} />
          </Suspense>
        ) : (
          <>
            <Button size="sm" onClick={onLogIn}>
              登录
            </Button>
            <BarEntry title="外链到Tavrel官网注册" onClick={() => openPage(registrationPage())}>
              注册 ↗
            </BarEntry>
          </>
        )}
      </nav>
    </header>
  );
}

/**
 * Draws nothing unless `useHeard` confirms the event. The name asked about and the name sent on
 * click must stay the same, or the entry would show and hide for the wrong event.
 */
function PlazaEntry() {
  if (!useHeard('orvex_open_prompt_plaza')) return null;
  return (
    <BarEntry
      iconLeft={<Store />}
      title="创作广场"
      onClick={() => sendWindowEvent('orvex_open_prompt_plaza')}
    >
      创作广场
    </BarEntry>
  );
}

function ContactEntry() {
  // `openings` counts the clicks and keys the Suspense. At 0 the modal isn't rendered at all. The
  // first click gives open and 1; closing gives closed and still 1, so the same modal stays
  // mounted and sees `open` turn false. The next click gives 2, and the new key mounts a fresh
  // modal without the state of the last one.
  const [{ open, openings }, setModal] = useState({ open: false, openings: 0 });
  return (
    <>
      <BarEntry
        iconLeft={<MessagesSquare />}
        title="官方群"
        onClick={() => setModal({ open: true, openings: openings + 1 })}
      >
        官方群
      </BarEntry>
      {openings > 0 && (
        <Suspense key={openings}>
          <ContactModal open={open} onClose={() => setModal({ open: false, openings })} />
        </Suspense>
      )}
    </>
  );
}

function ThemeEntry() {
  // The two halves belong together: `button` goes onto the entry, and `popover` brings the menu
  // its `open`, `onClose` and anchor. Props written after the spread win over those of the same
  // name in it.
  const { button, popover } = usePopoverButton('menu');
  const label = useThemeLabel();
  return (
    <>
      <BarEntry
        {...button}
        className={styles.theme}
        iconLeft={<Palette />}
        iconRight={<ChevronDown />}
        title="切换主题"
      >
        {label}
      </BarEntry>
      <ThemeMenu {...popover} />
    </>
  );
}
