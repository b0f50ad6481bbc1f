/*
 * Runs one checkout at a time for the top-up dialog and keeps the step it has reached. Interim
 * states come through onPayment; the end state is stored only while the dialog is still open.
 */
import { useEffect, useRef, useState } from 'react';
import { confirmDialog } from '@/kit/dialogs/confirmDialog';
import { announceBalanceChange } from '../balance/credits';
import type { AmountSelection } from './amounts';
import { type CheckoutState, checkOut } from './checkout';
import { paymentService } from './paymentService';

/** The top-up of an open dialog. Closing it ends the wait, but never the order at the site. */
export function useCheckout(open: boolean) {
  const [state, setState] = useState<CheckoutState>({ step: 'idle' });
  const running = useRef<AbortController>(undefined);
  useEffect(() => (open ? () => running.current?.abort() : undefined), [open]);

  async function pay(selection: AmountSelection, symbol: string) {
    // The ref is set at once, so a second click is refused even before React has drawn the first
    // one's state.
    if (running.current || !open) return;
    running.current = new AbortController();
    setState({ step: 'submitting' });
    const end = await checkOut(selection, {
      payments: paymentService,
      signal: running.current.signal,
      onPayment: setState,
      confirmPrice: (shown, quoted) =>
        confirmDialog({
          title: '金额已调整',
          message: `应付金额由 ${symbol}${shown} 调整为 ${symbol}${quoted}，是否继续支付？`,
          confirmLabel: '继续支付',
          danger: false,
        }),
    });
    if (end.step === 'success' || end.step === 'expired') announceBalanceChange();
    if (end.step === 'success') void paymentService.refreshUserSelf();
    // After a close the end state is dropped, but the balance news above has still gone out.
    if (!running.current.signal.aborted) setState(end);
    running.current = undefined;
  }
  return { state, pay };
}
