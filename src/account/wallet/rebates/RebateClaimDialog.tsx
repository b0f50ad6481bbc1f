import { useEffect, useEffectEvent } from 'react';
import { Button } from '@/kit/controls/Button';
import { GlobalModal } from '@/kit/dialogs/GlobalModal';
import { formatYuan } from '../currency';
import { RebateField } from './RebateField';
import { claimableLegs } from './rebateApi';
import { useRebateSummary } from './rebateSummary';
import styles from './rebates.module.css';
import { useRebateClaims } from './useRebateClaims';

interface RebateClaimDialogProps {
  open: boolean;
  sub: boolean;
  /** The leg `splitId` is claimed without a tap. */
  request?: { splitId?: string };
  onClose(): void;
}

export function RebateClaimDialog({ open, sub, request, onClose }: RebateClaimDialogProps) {
  const { summary, claimableTotal, error, reload } = useRebateSummary();
  const claims = useRebateClaims();
  const legs = claimableLegs(summary).filter(leg => claims.states[leg.id] !== 'collected');
  const isClaiming = legs.some(leg => ['busy', 'popping'].includes(claims.states[leg.id] ?? ''));

  const askedLegId = legs.find(leg => leg.id === request?.splitId && !claims.states[leg.id])?.id;
  const claimAsked = useEffectEvent(claims.claimOne);
  useEffect(() => {
    if (askedLegId && open) void claimAsked(askedLegId);
  }, [askedLegId, open]);

  const footer = (
    <>
      <p className={`cx-second ${styles.totals}`}>
        {summary && `待领 ${formatYuan(claimableTotal)} · 已领 ${formatYuan(summary.claimed_total)}`}
        {summary && summary.frozen_total > 0 && ` · 审核中 ${formatYuan(summary.frozen_total)}`}
      </p>
      <Button
        variant="primary"
        disabled={legs.length === 0 || isClaiming}
        onClick={() => claims.claimAll(legs.map(leg => leg.id))}
      >
        一键全收
      </Button>
    </>
  );
  return (
    <GlobalModal open={open} sub={sub} onClose={onClose} footer={footer} title="领取返佣" width={560}>
      <p className="cx-second">
        别人用你分享的模板生成时，你会得到返佣。点一下气泡收进余额，过期未领将失效。
      </p>
      <RebateField
        legs={legs}
        error={error}
        states={claims.states}
        loading={!summary && !error}
        harvested={Boolean(claims.notice)}
        onRetry={reload}
        onClaim={claims.claimOne}
      />
      <RebateMessages error={claims.error} notice={claims.notice} />
    </GlobalModal>
  );
}

function RebateMessages({ error, notice }: { error?: string; notice?: string }) {
  return (
    <div aria-live="polite" className={styles.messages}>
      {error && <p data-tone="error">{error}</p>}
      {notice && <p>{notice}</p>}
    </div>
  );
}
