import { CalendarCheck } from 'lucide-react';
import { type CSSProperties, useEffect, useEffectEvent, useRef } from 'react';
import { prefersReducedMotion } from '@/kit/reducedMotion';
import type { ShownAward } from './awards';
import styles from './card.module.css';
import type { CheckinPhase } from './useCheckinAction';

/** Milliseconds from the moment at which the card begins to turn. */
const timing = {
  countStart: 300,
  count: 800,
  sparks: 350,
  bonusSparks: 900,
  total: 1200,
  totalWithBonus: 1650,
};

interface CheckinCardProps {
  phase: CheckinPhase;
  award: ShownAward;
  formatQuota(quota: number): string;
  onDrawEnd(): void;
}

export function CheckinCard({ phase, award, formatQuota, onDrawEnd }: CheckinCardProps) {
  const { quota, bonus, streak, isToday } = award;
  const label = isToday ? '今日获得' : '最近一次签到';
  const bonusLine = bonus > 0 ? `连续 ${streak} 天 · 额外 +${formatQuota(bonus)}` : '';
  const isDrawing = phase === 'drawing';
  return (
    <div className={styles.stage}>
      <div className={styles.card} data-turned={phase !== 'idle'}>
        <div className={styles.back} aria-hidden={phase !== 'idle'}>
          <CalendarCheck size={26} aria-hidden />
          今日待签到
        </div>
        <div className={styles.front} aria-hidden>
          {label}
          {isDrawing ? (
            <CountUp award={award} formatQuota={formatQuota} onDrawEnd={onDrawEnd} />
          ) : (
            <strong>{formatQuota(phase === 'done' ? quota : 0)}</strong>
          )}
          <small>{bonusLine || (streak > 0 && `已连续签到 ${streak} 天`)}</small>
        </div>
      </div>
      {isDrawing && <Sparks count={10} reach={52} startMs={timing.sparks} />}
      {isDrawing && bonus > 0 && <Sparks count={8} reach={40} startMs={timing.bonusSparks} gold />}
      <p role="status" className={styles.spoken}>
        {phase === 'done' && `${label} ${formatQuota(quota)}${bonusLine && `，${bonusLine}`}`}
      </p>
    </div>
  );
}

function CountUp({ award: { quota, bonus }, formatQuota, onDrawEnd }: Omit<CheckinCardProps, 'phase'>) {
  const number = useRef<HTMLElement>(null);
  const end = useEffectEvent(onDrawEnd);
  const show = useEffectEvent((value: number) => number.current?.replaceChildren(formatQuota(value)));
  useEffect(() => {
    if (prefersReducedMotion()) return end();
    const start = performance.now() + timing.countStart;
    let frame = requestAnimationFrame(function count(now) {
      const progress = Math.max(0, (now - start) / timing.count);
      show(progress >= 1 ? quota : Math.round(quota * (1 - 2 ** (-10 * progress))));
      frame = requestAnimationFrame(count);
    });
    const timer = setTimeout(end, bonus > 0 ? timing.totalWithBonus : timing.total);
    return () => {
      cancelAnimationFrame(frame);
      clearTimeout(timer);
    };
  }, [quota, bonus]);
  return <strong ref={number} />;
}

function Sparks({
  count,
  reach,
  startMs,
  gold,
}: {
  count: number;
  reach: number;
  startMs: number;
  gold?: true;
}) {
  const angles = Array.from({ length: count }, (_, index) => (2 * Math.PI * (index + 0.3)) / count);
  return angles.map((angle, index) => {
    const style = {
      '--x': `${Math.cos(angle) * reach * 2.6}px`,
      '--y': `${Math.sin(angle) * reach}px`,
      animationDelay: `${startMs + (index % 3) * 45}ms`,
    } as CSSProperties;
    return <i key={angle} className={styles.spark} data-gold={gold} style={style} />;
  });
}
