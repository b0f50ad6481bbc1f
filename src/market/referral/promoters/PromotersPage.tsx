import { type ReactNode, useState } from 'react';
import { useSecretCodeEnabled, useSecretCodeUnread } from '@/account/wallet/codes/secretCodeState';
import { HubChips } from '@/kit/controls/HubChips';
import { EmptyState } from '@/kit/status/EmptyState';
import { SecretCodes } from '../codes/SecretCodes';
import styles from '../referral.module.css';
import { referralClient } from '../referralClient';
import { useReferralData } from '../useReferralData';
import { PromoterPane } from './PromoterPane';

type Pane = 'promoter' | 'secret_code';

/** Who brings whom: promoters with their links, and secret codes. */
export function PromotersPage() {
  const { data: summary } = useReferralData(referralClient.getSummary);
  const hasPromoters = summary?.promoter_enabled !== false;
  const hasCodes = useSecretCodeEnabled();
  const { unread } = useSecretCodeUnread(hasCodes);
  const [chosen, choose] = useState<Pane>();
  const wanted: Pane = hasCodes && unread > 0 ? 'secret_code' : 'promoter';
  const pane = hasPromoters ? (chosen ?? wanted) : 'secret_code';
  // A pane that was seen stays.
  const [seen, setSeen] = useState<readonly Pane[]>([pane]);
  if (!seen.includes(pane)) setSeen([...seen, pane]);

  const panes: { id: Pane; label: string }[] = [
    { id: 'promoter', label: '推广员' },
    { id: 'secret_code', label: '暗号' },
  ];
  const show = (id: Pane, content: ReactNode) =>
    seen.includes(id) && (
      <div className={`cx-column ${styles.panel}`} hidden={id !== pane}>
        {content}
      </div>
    );
  return (
    <>
      <HubChips
        items={panes.filter(({ id }) => id !== 'promoter' || hasPromoters)}
        value={pane}
        onChange={id => choose(id)}
      />
      {hasPromoters && show('promoter', <PromoterPane posters={summary?.qr_posters ?? []} />)}
      {show('secret_code', hasCodes ? <SecretCodes /> : <EmptyState title="暗号推广未开启" />)}
    </>
  );
}
