/*
 * Runs a check-in from the click to the end of the draw and gives the board one phase to render. A
 * click submits through the store; success moves the step on to drawing, where it stays until the
 * board calls handleDrawEnd. Failure returns to resting and is sorted by its message. Whether
 * today is done comes from the shared store, while the step and the drawn award belong to this
 * component.
 */
import { useRef, useState } from 'react';
import { errorMessage } from '@/common/errors';
import { toast } from '@/kit/dialogs/toast';
import { isAuthError } from '../../siteRequests';
import { checkIn, isCheckedInAlready, loadCheckinStatus, useCheckinState } from './checkinStore';
import type { CheckinAward } from './records';

export type CheckinPhase = 'idle' | 'drawing' | 'done';

export type CheckinAction = ReturnType<typeof useCheckinAction>;

export function useCheckinAction(onAuthFail?: () => void) {
  const { checkedInToday } = useCheckinState();
  const [step, setStep] = useState<'resting' | 'submitting' | 'drawing'>('resting');
  const [drawnAward, setDrawnAward] = useState<CheckinAward>();
  /** The site wants something that only its own pages can do. */
  const [showHomepageFallback, setShowHomepageFallback] = useState(false);
  // A ref changes at once, so a second click before the next render is stopped too; state would
  // still hold the old value.
  const isBusy = useRef(false);

  function report(error: unknown) {
    const message = errorMessage(error, '签到失败');
    // Tested first, since a login failure ends here without a status reload or the fallback.
    if (isAuthError(error)) {
      toast.warning(message);
      onAuthFail?.();
    } else if (/Turnstile|手机|phone/i.test(message)) {
      toast.error(message.includes('Turnstile') ? '本站签到需要人机校验，请到官网完成今日签到' : message);
      setShowHomepageFallback(true);
    } else {
      // Having checked in elsewhere is news rather than an error, and the reload then fetches that
      // record.
      toast[isCheckedInAlready(message) ? 'info' : 'error'](message);
      loadCheckinStatus();
    }
  }

  async function handleCheckin() {
    if (isBusy.current) return;
    isBusy.current = true;
    setStep('submitting');
    setShowHomepageFallback(false);
    try {
      setDrawnAward(await checkIn());
      setStep('drawing');
    } catch (error) {
      setStep('resting');
      report(error);
    }
    isBusy.current = false;
  }

  // The store reports today as checked in before checkIn resolves. Requiring the resting step
  // keeps the board from jumping to done ahead of the draw.
  const isDone = checkedInToday && step === 'resting';
  const phase: CheckinPhase = step === 'drawing' ? 'drawing' : isDone ? 'done' : 'idle';
  return {
    phase,
    drawnAward,
    submitting: step === 'submitting',
    showHomepageFallback,
    handleCheckin,
    handleDrawEnd: () => setStep('resting'),
  };
}
