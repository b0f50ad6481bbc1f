import { RefreshCw } from 'lucide-react';
import { useAuthState } from '@/account/authState';
import { openLogin } from '@/account/login/askToLogIn';
import { accountSiteBaseUrl } from '@/account/site';
import { useLoader } from '@/account/useLoader';
import { Button } from '@/kit/controls/Button';
import { SegmentedControl } from '@/kit/controls/SegmentedControl';
import { Select } from '@/kit/overlays/Select';
import { Banner } from '@/kit/status/Banner';
import { apiFetch } from '@/platform/apiFetch';
import { platformHost } from '@/platform/platformHost';
import { Note, Section } from '../pieces';
import { ApiKeyField, KeyButtons, KeyTitle } from './ApiKeyField';
import { formatWarningFor } from './keyCheck';
import type { ParloTokens } from './useParloTokens';

const modes = [
  { value: 'select', label: '从账户选择' },
  { value: 'input', label: '手动输入' },
] as const;

const title = <KeyTitle>官方 API 令牌</KeyTitle>;
const siteLink = () => ({ text: '访问官网 →', href: accountSiteBaseUrl() });

export function ParloKeyPage({ tokens }: { tokens: ParloTokens }) {
  if (platformHost.kind === 'web') return <ServerManagedToken />;
  return (
    <>
      <Section title={title}>
        <Banner variant="brand">{tokens.activeSourceLabel}</Banner>
        <div>
          <SegmentedControl
            aria-label="令牌来源"
            options={modes}
            value={tokens.tokenInputMode}
            onChange={tokens.handleModeChange}
          />
        </div>
      </Section>
      {tokens.tokenInputMode === 'select' ? <AccountToken {...tokens} /> : <TypedKey {...tokens} />}
    </>
  );
}

function LoginBanner({ text }: { text: string }) {
  const logIn = (
    <Button variant="secondary" size="sm" onClick={openLogin}>
      登录
    </Button>
  );
  return (
    <Banner variant="warn" action={logIn}>
      {text}
    </Banner>
  );
}

function AccountToken({ tokenList, isLoadingTokens, tokenRefreshCooldown, ...tokens }: ParloTokens) {
  const isLoggedIn = useAuthState(state => state.isAuthenticated);
  const idleText = tokenRefreshCooldown > 0 ? `等待 ${tokenRefreshCooldown}s` : '刷新列表';
  return (
    <Section>
      {!isLoggedIn && <LoginBanner text="登录后可选择账户中的令牌" />}
      <Select
        aria-label="API 令牌"
        placeholder="-- 选择 API 令牌 --"
        emptyLabel="暂无可选令牌"
        options={tokenList.map(({ id, name }) => ({ value: String(id ?? ''), label: name }))}
        value={tokens.selectedTokenId || undefined}
        onChange={tokens.handleSelectToken}
      />
      <Button
        variant="secondary"
        iconLeft={<RefreshCw />}
        loading={isLoadingTokens}
        disabled={!isLoggedIn || tokenRefreshCooldown > 0}
        onClick={tokens.handleRefreshTokens}
      >
        {isLoadingTokens ? '刷新中' : idleText}
      </Button>
      <KeyButtons
        {...tokens.check}
        disabled={!tokens.selectedTokenId}
        onTest={tokens.handleTestSelectedToken}
        onSave={tokens.handleSaveSelectedToken}
      />
      <Note link={siteLink()}>从Parlo账户选择 API 令牌；未登录请先登录。</Note>
    </Section>
  );
}

function TypedKey({ check, manualKeyInput, ...tokens }: ParloTokens) {
  const isLoggedIn = useAuthState(state => state.isAuthenticated);
  return (
    <>
      {!isLoggedIn && <LoginBanner text="请先登录账号才能保存手动 Key" />}
      <ApiKeyField
        {...check}
        title={
          <>
            手动输入 API Key <em>非团队用户，请从账户选中令牌</em>
          </>
        }
        value={manualKeyInput}
        onChange={tokens.handleManualInputChange}
        onTest={tokens.handleTestManualKey}
        onSave={tokens.handleSaveManualKey}
        disabled={!isLoggedIn}
        formatWarning={formatWarningFor('官方 API Key', manualKeyInput, check)}
        note={<Note link={siteLink()}>手动粘贴官方后台创建的 API Key（仅存本地）。</Note>}
      />
    </>
  );
}

async function readTokenName(): Promise<string | undefined> {
  const { data } = await (await apiFetch('/api/session/token', {}, 10_000)).json();
  return typeof data?.name === 'string' ? data.name : undefined;
}

/** In a browser the back end holds the key, and only tells its name. */
function ServerManagedToken() {
  const { data: name } = useLoader(readTokenName);
  return (
    <Section title={title}>
      <Banner variant="brand">
        {name
          ? `网页版已自动使用账户令牌「${name}」，无需配置`
          : '网页版已按登录账号自动使用账户令牌，无需配置'}
      </Banner>
    </Section>
  );
}
