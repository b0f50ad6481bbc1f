import { useCallback, useEffect, useState } from 'react';
import { errorMessage } from '@/common/errors';
import { Button } from '@/kit/controls/Button';
import { confirmDialog } from '@/kit/dialogs/confirmDialog';
import { Banner } from '@/kit/status/Banner';
import { marketChanges } from '../changes';
import { formatFen, modeLabels } from '../formats';
import { hasMktPaymentHandler, payWithMktHandler } from '../payment/handlers';
import type { TradePanelProps } from '../plaza/detail/slots';
import type { PaymentState } from '../records';
import { fetchOrderState, orderWork } from '../requests/trade';
import { StaleNotice } from './StaleNotice';
import styles from './trade.module.css';
import { useWhileSeen } from './useWhileSeen';

type Phase = 'idle' | 'confirming' | 'creating' | 'paying' | 'rereading';

/** The fixed price of a work, in the work's detail. Once it is paid the detail shows the work's content instead. */
export function BuyPanel({ detail, refresh, refreshError }: TradePanelProps) {
  const { id, mode, price } = detail;
  const [phase, setPhase] = useState<Phase>('idle');
  const [failure, setFailure] = useState<string>();
  const [hasOrdered, setOrdered] = useState(false);
  /** How the order's payment stands, also of an order that an earlier sitting has left. */
  const [order, setOrder] = useState<PaymentState>();
  const isBusy = phase !== 'idle';
  const hasPrice = typeof price === 'number' && Number.isFinite(price);
  const priceText = hasPrice ? formatFen(price) : '—';

  const readOrder = useCallback(async () => {
    const state = await fetchOrderState(id);
    setOrder(state);
    if (state === 'paid') await refresh();
  }, [id, refresh]);
  useEffect(() => {
    readOrder().catch(() => {});
  }, [readOrder]);
  useWhileSeen(() => readOrder().catch(() => {}), order === 'pending' && !isBusy ? 3000 : undefined);

  async function pay() {
    // An earlier order may have been paid after its window was closed.
    if ((await fetchOrderState(id).catch(() => undefined)) === 'paid') return;
    const { payment } = await orderWork(id);
    setOrdered(true);
    // Pending until the marketplace says otherwise, also when it can't be asked for a while.
    setOrder('pending');
    setPhase('paying');
    const amount = typeof payment?.amount === 'number' ? formatFen(payment.amount) : priceText;
    await payWithMktHandler(payment, { amountLabel: amount, poll: () => fetchOrderState(id) });
  }

  async function buy() {
    if (!hasMktPaymentHandler()) return setFailure('支付通道暂不可用，没有创建订单');
    setFailure(undefined);
    setOrdered(false);
    // The code itself says what an order costs that was placed before.
    if (order !== 'pending') {
      setPhase('confirming');
      const isSure = await confirmDialog({
        title: '购买这个作品？',
        message: `${modeLabels[mode]}作品｜${priceText}。付款后解锁完整提示词与参考附件，数字内容售出后不支持退款。`,
        confirmLabel: '去付款',
      });
      if (!isSure) return setPhase('idle');
    }
    setPhase('creating');
    await pay().catch(error => setFailure(errorMessage(error, '下单失败，请稍后重试')));
    setPhase('rereading');
    await refresh();
    await readOrder().catch(() => {});
    marketChanges.call();
    setPhase('idle');
  }

  const labels = { creating: '正在下单…', paying: '等待付款…', rereading: '正在确认…' };
  const label =
    phase in labels ? labels[phase as keyof typeof labels] : order === 'pending' ? '继续支付' : '立即购买';
  return (
    <section className={`cx-column ${styles.panel}`} aria-label="一口价">
      <div>
        <small>一口价</small>
        <strong className={styles.price}>{priceText}</strong>
      </div>
      <ul className={styles.terms}>
        <li>价格与库存以平台确认为准</li>
        <li>扫码付款，到账后自动确认</li>
        <li>付款后解锁完整提示词与参考附件</li>
      </ul>
      <Button
        size="lg"
        disabled={isBusy || !hasPrice || refreshError !== null}
        loading={isBusy}
        onClick={buy}
      >
        {label}
      </Button>
      {!hasPrice && <p className={`cx-note ${styles.error}`}>价格暂时无法获取，请稍后重试。</p>}
      {failure && <Banner variant="err">{failure}</Banner>}
      {(hasOrdered || order === 'pending') && !isBusy && (
        <Banner variant="info">
          {order === 'pending'
            ? '订单已提交，还没有收到付款。付款后这里会自动解锁，不会重复扣款。'
            : '订单没有付款。若你已扫码付款，超时的款项会原路退回。'}
        </Banner>
      )}
      {refreshError && (
        <StaleNotice disabled={isBusy} onRefresh={refresh}>
          最新状态读取失败，确认后才能购买：{refreshError}
        </StaleNotice>
      )}
    </section>
  );
}
