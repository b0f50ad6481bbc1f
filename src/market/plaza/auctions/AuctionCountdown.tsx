import { useEffect, useEffectEvent, useRef } from 'react';
import { serverNow } from '@/platform/serverClock';
import { formatRemaining } from '../../formats';
import { onServerSecond } from '../../serverSeconds';

interface AuctionCountdownProps {
  endsAt: string;
  /** The view is the one on screen. */
  active: boolean;
  onEnded(): void;
}

/** Written to the element itself: a list holds dozens. */
export function AuctionCountdown({ endsAt, active, onEnded }: AuctionCountdownProps) {
  const element = useRef<HTMLSpanElement>(null);
  const end = useEffectEvent(onEnded);
  useEffect(() => {
    if (!active) return;
    let hasEnded = false;
    const write = (now: number) => {
      const left = Date.parse(endsAt) - now;
      if (element.current) element.current.textContent = formatRemaining(left);
      if (left > 0 || hasEnded) return;
      hasEnded = true;
      end();
    };
    write(serverNow());
    return onServerSecond(write);
  }, [endsAt, active]);
  return <span ref={element} />;
}
