/*
 * Draws the screen for logged-out users and holds the state that its login methods share. The page
 * reads the site's options first and mounts the methods when loading has ended. From then on one
 * component keeps the chosen tab, the consent flag, one captcha and the SMS, password and WeChat
 * logins, and passes them down to the tab on show. The QR scan is the exception: its session
 * belongs to its own tab. Requests to read an agreement travel up to the page, which opens the
 * viewer, and each method is handed the same success callback.
 */
import { Copy, MessageCircleMore } from 'lucide-react';
import { useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { installationAddresses } from '@/common/installation';
import { BrandMark } from '@/kit/BrandMark';
import { Button } from '@/kit/controls/Button';
import { IconButton } from '@/kit/controls/IconButton';
import { Switch } from '@/kit/controls/Switch';
import { type Tab, Tabs } from '@/kit/controls/Tabs';
import { copyWithToast } from '@/kit/dialogs/copyWithToast';
import { Tooltip } from '@/kit/overlays/Tooltip';
import { Banner } from '@/kit/status/Banner';
import { Spinner } from '@/kit/status/Loading';
import { platformHost } from '@/platform/platformHost';
import { AgreementViewer } from '../agreements/AgreementViewer';
import type { AgreementType } from '../agreements/legalService';
import { keepLogin } from '../webSession';
import { agreementPrompt, type Consent, lacksConsent } from './AgreementRow';
import { ErrorBox } from './ErrorBox';
import styles from './login.module.css';
import { type LoginTab, scanModeFor, showWeChatAlternative, visibleLoginTabs } from './loginOptions';
import { PasswordTab } from './PasswordTab';
import { ScanTab, WeChatTab } from './ScanTab';
import { SmsTab } from './SmsTab';
import { Stage } from './Stage';
import { useCaptcha } from './useCaptcha';
import { useCaptchaSiteKey } from './useCaptchaSiteKey';
import { usePasswordLogin } from './usePasswordLogin';
import { useSiteLoginOptions } from './useSiteLoginOptions';
import { useSmsLogin } from './useSmsLogin';
import { useWeChatOAuthLogin } from './useWeChatOAuthLogin';

/**
 * Typed as a full record, so a new `LoginTab` without a label fails to compile.
 */
const tabLabels: Record<LoginTab, string> = { scan: '扫码登录', sms: '短信登录', password: '密码登录' };

/** The full-window screen while nobody is logged in. `onAuthSuccess` runs once the login is stored. */
export function LoginPage({ onAuthSuccess }: { onAuthSuccess: () => void }) {
  // `LoginMethods` is mounted after loading has ended, so its hooks start with the options
  // settled. If `loading` turned true again later, the methods would unmount and what was typed
  // would be lost.
  const options = useSiteLoginOptions();
  // `undefined` means that no agreement is open. The setter goes down as `openAgreement`, and
  // closing the viewer resets it.
  const [agreement, setAgreement] = useState<AgreementType>();
  return (
    <main className={styles.page}>
      <Stage />
      <section className={styles.side}>
        <div className={styles.card}>
          <header className={styles.header}>
            <BrandMark size={36} />
            <h1>Tavrel</h1>
          </header>
          {options.loading ? (
            <div className={styles.loading}>
              <Spinner size={24} />
            </div>
          ) : (
            <LoginMethods options={options} onAuthSuccess={onAuthSuccess} openAgreement={setAgreement} />
          )}
        </div>
      </section>
      <AgreementViewer type={agreement} onClose={() => setAgreement(undefined)} />
    </main>
  );
}

/** Every way in. What was typed stays while the user looks at the other tabs. */
function LoginMethods({
  options,
  onAuthSuccess,
  openAgreement,
}: {
  /**
   * The settled options: by the time they arrive here, `loading` is false.
   */
  options: ReturnType<typeof useSiteLoginOptions>;
  onAuthSuccess: () => void;
  openAgreement: (type: AgreementType) => void;
}) {
  // What the user asked for, which may be a tab that this site doesn't offer; `tab` below is the
  // one really shown.
  const [chosenTab, setChosenTab] = useState<LoginTab>('scan');
  // Starts unticked on each mount and is shared by all tabs, so agreeing in one counts in the
  // others.
  const [agreed, setAgreed] = useState(false);
  // Wraps the body of the current tab, so that the practice note can find the agreement's checkbox
  // inside it.
  const bodyRef = useRef<HTMLDivElement>(null);
  // One captcha serves both the SMS and the password login, so their hooks and their tabs look at
  // the same state.
  const captcha = useCaptcha(useCaptchaSiteKey());
  // These hooks are called here and not in the tabs, because a tab unmounts when another one is
  // chosen and would take its state with it.
  const sms = useSmsLogin({ onAuthSuccess, captcha });
  const password = usePasswordLogin({ onAuthSuccess, captcha });
  const wechat = useWeChatOAuthLogin({ onAuthSuccess });

  const tabs = visibleLoginTabs(options);
  // Falls back to the first offered tab. Without scan and SMS the list is `['password']`, so the
  // initial 'scan' becomes 'password'. The cast holds because `visibleLoginTabs` puts 'password'
  // into every list.
  const tab = tabs.includes(chosenTab) ? chosenTab : (tabs[0] as LoginTab);
  const { userEnabled, privacyEnabled } = options;
  // Rebuilt on each render and given to every tab and, through `lacksConsent`, to the WeChat
  // button, so they all judge by the same tick.
  const consent: Consent = {
    userEnabled,
    privacyEnabled,
    agreed,
    setAgreed(on) {
      // A method's shorthand name isn't in scope inside its own body, so this reaches the state
      // setter above and doesn't call itself.
      setAgreed(on);
      // The error may have asked for this very consent.
      wechat.setError('');
    },
    open: openAgreement,
  };
  return (
    <>
      <PracticeNote
        onFill={({ username, password: practised }) => {
          // Renders at once, so the password tab and its checkbox are in the document when the
          // query below runs. With ordinary batching the query would still search the tab shown
          // before.
          flushSync(() => {
            // Needs no check against the offered tabs, as the password tab is in every list.
            setChosenTab('password');
            password.setUsername(username);
            password.setPassword(practised);
          });
          // Filling in doesn't submit; the focus moves to the agreement, the step left to the
          // user. If the tab holds no such checkbox, the focus stays where it is.
          bodyRef.current?.querySelector<HTMLElement>(`.${styles.agreement} input`)?.focus();
        }}
      />
      <Tabs
        value={tab}
        tabs={tabs.map((value): Tab<LoginTab> => ({ value, label: tabLabels[value] }))}
        onChange={setChosenTab}
      />
      <div ref={bodyRef} className={styles.body}>
        {tab === 'scan' &&
          (scanModeFor(options) === 'qr' ? (
            <ScanTab consent={consent} onAuthSuccess={onAuthSuccess} />
          ) : (
            <WeChatTab consent={consent} wechat={wechat} />
          ))}
        {tab === 'sms' && <SmsTab sms={sms} captcha={captcha} consent={consent} />}
        {tab === 'password' && <PasswordTab login={password} captcha={captcha} consent={consent} />}
      </div>
      {platformHost.kind === 'web' && <KeepLoginSwitch />}
      <footer className={styles.others}>
        {showWeChatAlternative(options) && <WeChatButton wechat={wechat} isHeld={lacksConsent(consent)} />}
        <p className={styles.account}>
          <span>统一账号系统</span>
          <span>使用Tavrel账号即可登录</span>
        </p>
      </footer>
    </>
  );
}

/**
 * Rendered on the web platform alone, below whichever tab is open.
 */
function KeepLoginSwitch() {
  // The function is passed without being called, so React reads the stored choice once, on mount.
  const [kept, setKept] = useState(keepLogin.read);
  return (
    <div className={styles.keep}>
      <Switch
        checked={kept}
        label="保持登录"
        onChange={on => {
          setKept(on);
          // The state moves the switch and this stores the choice, at once and whether or not a
          // login follows.
          keepLogin.write(on);
        }}
      />
      <p className={styles.hint}>7 天内免登录，公用电脑请勿勾选</p>
    </div>
  );
}

/**
 * Shares its login state with `WeChatTab`, but the two don't appear together: this one needs the
 * scan login enabled, the tab needs it disabled. A press while consent is missing puts the prompt
 * into `wechat.error`, shown below the button, and any change of the consent tick clears it again.
 */
function WeChatButton({
  wechat,
  isHeld,
}: {
  wechat: ReturnType<typeof useWeChatOAuthLogin>;
  isHeld: boolean;
}) {
  return (
    <>
      <p className={styles.divider}>其他登录方式</p>
      <button
        type="button"
        className={styles.wechat}
        aria-label="微信一键登录"
        title={isHeld ? agreementPrompt : '微信一键登录'}
        // Not `disabled` while the consent is missing: the press tells what is missing.
        aria-disabled={isHeld}
        disabled={wechat.loading}
        onClick={() => (isHeld ? wechat.setError(agreementPrompt) : wechat.login())}
      >
        {wechat.loading ? <Spinner size={20} /> : <MessageCircleMore size={20} aria-hidden />}
      </button>
      <ErrorBox text={wechat.error} />
    </>
  );
}

/** Says that no real account is needed, and brings the practice one. */
function PracticeNote({ onFill }: { onFill(account: { username: string; password: string }): void }) {
  // The two values are judged separately: without a page there is no note at all, while without an
  // account the note keeps its link and its copy button and loses just the fill button.
  const { sandboxPage, practiceAccount } = installationAddresses();
  if (!sandboxPage) return null;
  return (
    <Banner variant="brand" className={styles.practice}>
      练习模式：连接的是本机练习服务，无需真实账号。
      <p>
        {practiceAccount && (
          <Button size="sm" onClick={() => onFill(practiceAccount)}>
            填入练习账号
          </Button>
        )}
        <a href={sandboxPage} target="_blank" rel="noopener noreferrer">
          查看练习账号和验证码
        </a>
        <Tooltip content="复制地址">
          <IconButton
            size="sm"
            label="复制地址"
            onClick={() => void copyWithToast(sandboxPage, '已复制，请在浏览器里打开')}
          >
            <Copy />
          </IconButton>
        </Tooltip>
      </p>
    </Banner>
  );
}
