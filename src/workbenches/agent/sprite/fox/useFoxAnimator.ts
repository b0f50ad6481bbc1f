import { useEffect, useEffectEvent, useRef } from 'react';
import { usePerfLite } from '@/canvas/model/hooks';
import { createLog } from '@/common/log';
import { hasGraphicsCard } from '@/kit/graphicsCard';
import { usePrefersReducedMotion } from '@/kit/reducedMotion';
import { animatePart } from './animatePart';
import { createFoxAnimator, type FoxAnimator } from './createFoxAnimator';
import { type FoxPart, type FoxState, foxParts } from './records';

const log = createLog('QelSprite');
const eyesKeptMs = 1000;

const partsOf = (figure: Element) =>
  Object.fromEntries(foxParts.map(name => [name, figure.querySelector(`[data-part="${name}"]`)])) as Record<
    FoxPart,
    Element | null
  >;

function animatorFor(figure: Element, state: FoxState): FoxAnimator | undefined {
  const parts = partsOf(figure);
  const missing = foxParts.filter(name => !parts[name]);
  if (missing.length > 0) {
    log.warn('小狐狸缺部件，动效停用：', missing.join(', '));
    return undefined;
  }
  return createFoxAnimator(
    {
      parts: parts as Record<FoxPart, Element>,
      animate: animatePart,
      now: () => performance.now(),
      random: Math.random,
      schedule(deed, ms) {
        const timer = setTimeout(deed, ms);
        return () => clearTimeout(timer);
      },
    },
    state,
  );
}

const inputs = ['pointermove', 'pointerdown', 'keydown', 'wheel'] as const;
const passive = { capture: true, passive: true };

/** Where the fox's eyes are in the window. It is asked with every pointer move, and measured now and then. */
function createEyes(figure: () => Element | null) {
  let known: { x: number; y: number; time: number } | undefined;
  return {
    forget(): void {
      known = undefined;
    },
    at(time: number) {
      if (!known || time < known.time || time - known.time > eyesKeptMs) {
        const { left, top, width, height } = figure()?.getBoundingClientRect() ?? new DOMRect();
        known = { x: left + width / 2, y: top + height * 0.6, time };
      }
      return known;
    },
  };
}

/** Moves the fox that `figure` is attached to. */
export function useFoxAnimator({ mood, docked }: Omit<FoxState, 'reduce'>) {
  const figure = useRef<HTMLSpanElement>(null);
  const animator = useRef<FoxAnimator>(undefined);
  const eyes = useRef<ReturnType<typeof createEyes>>(undefined);
  eyes.current ??= createEyes(() => figure.current);
  const prefersStill = usePrefersReducedMotion();
  // Without a graphics card, a fox that moves costs an idle project more than all the rest.
  const reduce = usePerfLite() || prefersStill || !hasGraphicsCard();

  const start = useEffectEvent(() => figure.current && animatorFor(figure.current, { mood, docked, reduce }));
  useEffect(() => {
    const started = start() ?? undefined;
    animator.current = started;
    const follow = () => started?.setVisible(!document.hidden);
    const forget = () => eyes.current?.forget();
    follow();
    document.addEventListener('visibilitychange', follow);
    window.addEventListener('resize', forget);
    return () => {
      document.removeEventListener('visibilitychange', follow);
      window.removeEventListener('resize', forget);
      started?.dispose();
    };
  }, []);

  useEffect(() => animator.current?.setState({ mood, docked, reduce }), [mood, docked, reduce]);

  const dozes = mood === 'ready' && !reduce;
  useEffect(() => {
    if (!dozes) return;
    const hear = () => animator.current?.userInput();
    for (const input of inputs) window.addEventListener(input, hear, passive);
    return () => {
      for (const input of inputs) window.removeEventListener(input, hear, passive);
    };
  }, [dozes]);

  const looks = mood !== 'asleep' && !reduce;
  useEffect(() => {
    if (!looks) return;
    const look = ({ clientX, clientY, timeStamp }: PointerEvent) => {
      const from = eyes.current?.at(timeStamp);
      if (from) animator.current?.pointerAt(clientX - from.x, clientY - from.y);
    };
    window.addEventListener('pointermove', look, passive);
    return () => window.removeEventListener('pointermove', look, passive);
  }, [looks]);

  return {
    figure,
    /** The animator; nothing while the drawing lacks a part. */
    fox: () => animator.current,
    /** The fox has been moved. */
    remeasure: () => eyes.current?.forget(),
  };
}
