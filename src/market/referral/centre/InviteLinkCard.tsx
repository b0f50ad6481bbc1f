import { Copy, QrCode } from 'lucide-react';
import { Button } from '@/kit/controls/Button';
import { copyWithToast } from '@/kit/dialogs/copyWithToast';
import { inviteLink } from '../figures';
import styles from '../referral.module.css';
import { referralClient } from '../referralClient';
import { useReferralData } from '../useReferralData';
import { LinkButton, SectionCard } from '../widgets';

export function InviteLinkCard({ onShowPoster }: { onShowPoster(link: string): void }) {
  const { data: affCode, loading, reload } = useReferralData(referralClient.getAffCode);
  const link = inviteLink(affCode ?? '');
  return (
    <SectionCard title="我的邀请链接" aside="好友通过它注册并充值，你就有返佣">
      {link ? (
        <div className={`cx-row ${styles.invite}`}>
          <code>{link}</code>
          <Button iconLeft={<Copy />} onClick={() => copyWithToast(link, '邀请链接已复制')}>
            复制链接
          </Button>
          <Button variant="secondary" iconLeft={<QrCode />} onClick={() => onShowPoster(link)}>
            邀请海报
          </Button>
        </div>
      ) : (
        <p className={styles.hint}>
          {loading ? '邀请码加载中…' : '邀请码没有取到 '}
          {!loading && <LinkButton onClick={reload}>重试</LinkButton>}
        </p>
      )}
    </SectionCard>
  );
}
