export type TooltipPhase = 'hidden' | 'visible' | 'exiting';

/** After a tooltip went, the next one comes at once for this long. */
const warmMs = 400;
const exitMs = 120;
/** The time that the pointer has to reach a tooltip that can be clicked. */
const travelMs = 150;

let lastHideAt = Number.NEGATIVE_INFINITY;

export interface TooltipTimer {
  show(delay: number): void;
  /** The pointer left the trigger, or the tooltip. */
  leave(canBeEntered: boolean): void;
  hide(): void;
  stop(): void;
}

/** When one tooltip comes and goes. All tooltips of the page share the time of the last hiding. */
export function createTooltipTimer(onPhase: (phase: TooltipPhase) => void): TooltipTimer {
  let phase: TooltipPhase = 'hidden';
  let timer: ReturnType<typeof setTimeout> | undefined;
  let awaiting: 'show' | 'leave' | 'end' | undefined;

  function enter(next: TooltipPhase) {
    phase = next;
    onPhase(next);
  }
  function stop() {
    clearTimeout(timer);
    awaiting = undefined;
  }
  function after(ms: number, what: typeof awaiting, run: () => void) {
    stop();
    awaiting = what;
    timer = setTimeout(() => {
      awaiting = undefined;
      run();
    }, ms);
  }
  function hide() {
    // The pointer goes on moving while the tooltip fades; that must not keep it.
    if (phase === 'exiting') return;
    stop();
    if (phase === 'hidden') return;
    lastHideAt = performance.now();
    enter('exiting');
    after(exitMs, 'end', () => enter('hidden'));
  }

  return {
    show(delay) {
      stop();
      if (phase === 'visible') return;
      if (performance.now() - lastHideAt < warmMs) enter('visible');
      else after(delay, 'show', () => enter('visible'));
    },
    leave(canBeEntered) {
      if (!canBeEntered || awaiting === 'show') return hide();
      if (awaiting === undefined) after(travelMs, 'leave', hide);
    },
    hide,
    stop,
  };
}
