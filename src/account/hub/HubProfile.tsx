import { Button } from '@/kit/controls/Button';
import { Banner } from '@/kit/status/Banner';
import { EmptyState } from '@/kit/status/EmptyState';
import { readAccountId } from '@/platform/identity';
import { openWebLink } from '@/platform/openLink';
import { platformHost } from '@/platform/platformHost';
import { useAuthState } from '../authState';
import { getStoredCookies } from '../desktopSession';
import { accountSiteBaseUrl } from '../site';
import { useLoader } from '../useLoader';
import { userService } from '../userService';
import styles from './hub.module.css';

/** Only the site knows the date: the stored user's `createdAt` is the time of this login. */
async function loadRegistrationDate(): Promise<string | undefined> {
  const answer = await platformHost.auth.accountSelfOverview(readAccountId(), getStoredCookies());
  const seconds = answer.success && answer.data.extra?.created_time;
  return seconds ? new Date(seconds * 1000).toLocaleDateString('zh-CN') : undefined;
}

export function HubProfile() {
  const user = useAuthState(state => state.currentUser);
  const registration = useLoader(loadRegistrationDate);
  if (!user) return <EmptyState title="需要登录后查看个人资料" />;
  const rows = {
    用户名: user.username,
    邮箱: user.email,
    '账户 ID': readAccountId(),
    注册时间: registration.data,
    ...(userService.isAdmin() && { 权限: '管理员' }),
  };
  const visit = (
    <Button variant="secondary" size="sm" onClick={() => openWebLink(accountSiteBaseUrl())}>
      访问官网
    </Button>
  );
  return (
    <>
      <Banner variant="info" action={visit}>
        本账号系统归属 <b>ParloAI</b>
      </Banner>
      <header className={styles.heading}>
        <h3>账户信息</h3>
      </header>
      <dl className={styles.facts}>
        {Object.entries(rows).map(([label, value]) => (
          <div key={label}>
            <dt>{label}</dt>
            <dd title={value}>{value || '—'}</dd>
          </div>
        ))}
      </dl>
    </>
  );
}
