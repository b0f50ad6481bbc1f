import { useState } from 'react';
import { errorCode, errorMessage } from '@/common/errors';
import { Button } from '@/kit/controls/Button';
import { Field } from '@/kit/controls/Field';
import { TextField } from '@/kit/controls/TextField';
import { confirmDialog } from '@/kit/dialogs/confirmDialog';
import { isComposingKey } from '@/kit/keys';
import { Banner } from '@/kit/status/Banner';
import { marketChanges } from '../../changes';
import { useMktClientConfig } from '../../clientConfig';
import { formatFen, formatRemaining, parseYuan } from '../../formats';
import { useMktPaymentHost } from '../../payment/useMktPaymentHost';
import type { MktOwnBid } from '../../records';
import { fetchOwnBid, placeBid, withdrawBid } from '../../requests/trade';
import type { AuctionPhase } from '../../rules/auctionPhase';
import { describeBid, withdrawalOf } from '../bidStatus';
import { StaleNotice } from '../StaleNotice';
import styles from '../trade.module.css';
import { useWhileSeen } from '../useWhileSeen';
import { AuctionDialog, type ShownAuction } from './AuctionDialog';
import { payBid } from './payBid';

interface BidDialogProps {
  auctionId: string;
  onClose(): void;
}

/** The viewer's one bid in an auction: to place, pay, raise or take back. */
export function BidDialog({ auctionId, onClose }: BidDialogProps) {
  return <AuctionDialog auctionId={auctionId} title="出价" width={480} content={BidForm} onClose={onClose} />;
}

/** A failure's text; a bidder who has paid too late reads where their money is. */
function failureText(error: unknown): string {
  const text = errorMessage(error, '操作未完成，请重试');
  const isTooLate = ['MKT_PAYMENT_FAILED', 'MKT_PAYMENT_EXPIRED'].includes(errorCode(error) ?? '');
  return isTooLate ? `${text}。若你已扫码付款，超时的款项会原路退回。` : text;
}

type Action = 'bid' | 'pay' | 'withdraw';

function BidForm({ auction, phase, now, refresh, refreshError }: ShownAuction) {
  const { paymentNode } = useMktPaymentHost({ sub: true });
  const [input, setInput] = useState({ text: '', standing: 0 });
  const [acting, setActing] = useState<Action>();
  const [failed, setFailed] = useState<{ text: string; standing: number }>();
  const { my_bid: ownBid, highest_price: highest } = auction;
  const standing = ownBid?.status === 'escrowed' ? ownBid.amount : 0;
  // Typed amount and failure were about the bid as it stood: a payment that arrives late settles them.
  const typed = input.standing === standing ? input.text : '';
  const failure = failed?.standing === standing ? failed.text : undefined;
  // A code may be paid after its window was closed.
  useWhileSeen(refresh, acting ? undefined : ownBid?.payment ? 3000 : 10_000);

  /** Whatever has become of it, the marketplace knows: its record shows before anything can be pressed again. */
  async function act(action: Action, send: () => Promise<unknown>) {
    setActing(action);
    setFailed(undefined);
    await send().catch(error => {
      // A cancelled payment needs no message: the sum that is left to pay shows anyway.
      if (errorCode(error) !== 'MKT_PAYMENT_CANCELLED') setFailed({ text: failureText(error), standing });
    });
    await refresh();
    marketChanges.call();
    setActing(undefined);
  }

  const amount = parseYuan(typed);
  const isTooLow = amount !== undefined && amount <= standing;
  const mayBid = phase === 'running' && amount !== undefined && !isTooLow && !acting && !refreshError;
  const bid = (fen: number) =>
    act('bid', async () => {
      const placed = await placeBid(auction.id, fen);
      await payBid(placed.bid, placed.payment);
    });
  const pay = ({ id }: MktOwnBid) =>
    act('pay', async () => {
      // Read now: the seconds that its code has left were counted when it was asked for.
      const current = await fetchOwnBid(id);
      if (current.payment) await payBid(current, current.payment);
    });
  async function withdraw({ id }: MktOwnBid) {
    const isSure = await confirmDialog({
      title: '撤回出价？',
      message: `托管的 ${formatFen(standing)} 将原路退回，你不再参与本场竞价。`,
      confirmLabel: '撤回出价',
    });
    if (isSure) await act('withdraw', () => withdrawBid(id));
  }

  return (
    <>
      {ownBid && (
        <OwnBid
          bid={ownBid}
          phase={phase}
          now={now}
          acting={acting}
          isBlocked={refreshError !== null}
          pay={pay}
          withdraw={withdraw}
        />
      )}
      {refreshError && (
        <StaleNotice onRefresh={refresh}>
          暂时无法确认这笔出价的最新状态，确认后才能继续：{refreshError}
        </StaleNotice>
      )}
      {failure && <Banner variant="err">{failure}</Banner>}
      {phase === 'running' ? (
        <>
          <Field label={standing ? '加价到' : '出价金额'}>
            <TextField
              autoFocus
              inputMode="decimal"
              prefix="¥"
              placeholder={highest === null ? '0.00' : `当前最高 ${(highest / 100).toFixed(2)}`}
              value={typed}
              onChange={text => setInput({ text, standing })}
              disabled={acting !== undefined}
              error={isTooLow && `加价后的金额必须高于你当前的 ${formatFen(standing)}`}
              onKeyDown={event => {
                if (event.key === 'Enter' && !isComposingKey(event) && mayBid) void bid(amount);
              }}
            />
          </Field>
          <p className="cx-note">
            {amount !== undefined &&
              highest !== null &&
              amount < highest &&
              !isTooLow &&
              '出价可以低于当前最高价，由卖家选定成交。'}
            付款后由平台托管，未中选自动原路退款。
          </p>
          <Button
            size="lg"
            variant={ownBid?.payment ? 'secondary' : 'primary'}
            disabled={!mayBid}
            loading={acting === 'bid'}
            onClick={() => amount !== undefined && void bid(amount)}
          >
            {amount === undefined || isTooLow
              ? '付款并出价'
              : standing
                ? `支付差额 ${formatFen(amount - standing)}`
                : `付款并出价 ${formatFen(amount)}`}
          </Button>
        </>
      ) : (
        <p className="cx-note">
          {phase === 'deciding' ? '本场已停止收标，等待卖家选定。' : '本场竞价已结束。'}
        </p>
      )}
      {paymentNode}
    </>
  );
}

interface OwnBidProps {
  bid: MktOwnBid;
  phase: AuctionPhase;
  now: number;
  acting?: Action;
  /** Nobody knows how the bid stands now. */
  isBlocked: boolean;
  pay(bid: MktOwnBid): void;
  withdraw(bid: MktOwnBid): void;
}

function OwnBid({ bid, phase, now, acting, isBlocked, pay, withdraw }: OwnBidProps) {
  const config = useMktClientConfig();
  const { label, tone } = describeBid(bid.status);
  const { canWithdraw, reason, remainingMs } = withdrawalOf(bid, phase, now, config);
  const isIdle = !acting && !isBlocked;
  return (
    <section aria-label="我的出价" className={styles.ownBid}>
      <div className={styles.own}>
        我的出价 <strong>{formatFen(bid.amount)}</strong>
        <span data-tone={tone}>{label}</span>
        {bid.status === 'escrowed' && (
          <Button
            size="sm"
            variant="ghost"
            disabled={!canWithdraw || !isIdle}
            loading={acting === 'withdraw'}
            onClick={() => withdraw(bid)}
          >
            撤回出价
          </Button>
        )}
      </div>
      {bid.status === 'escrowed' && (
        <p className="cx-note">{canWithdraw ? `${formatRemaining(remainingMs)}内可以撤回` : reason}</p>
      )}
      {bid.payment && phase === 'running' && (
        <div className={styles.own}>
          <span className={styles.grow}>
            还有 {formatFen(bid.payment.amount)} 没有付款{bid.status === 'escrowed' && '，付款后加价才生效'}
          </span>
          <Button size="sm" disabled={!isIdle} loading={acting === 'pay'} onClick={() => pay(bid)}>
            继续支付
          </Button>
        </div>
      )}
    </section>
  );
}
