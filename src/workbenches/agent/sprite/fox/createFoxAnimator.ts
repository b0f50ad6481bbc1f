import { createBody, type FoxBody } from './body';
import { playIdle } from './idle';
import { breathPose, eyePose } from './poses';
import type { FoxEnvironment, FoxMotion, FoxState } from './records';
import { createTimers } from './timers';

/** How long the fox stays lively after somebody took notice of it. */
const activityMs = 8000;
const dozeMs = 120_000;
const inputPauseMs = 500;
/** In pixels from its eyes. */
const nearby = 300;

const breathing = {
  asleep: {
    duration: 4,
    poses: [breathPose(), breathPose({ wide: 0.985, high: 1.04 }), breathPose()],
  },
  waking: { duration: 2.4, poses: [breathPose(), breathPose({ high: 1.03 }), breathPose()] },
  ready: { duration: 2.6, poses: [breathPose(), breathPose({ y: -1.6 }), breathPose()] },
};

const clamp = (value: number, limit: number) => Math.max(-limit, Math.min(value, limit));
const rounded = (value: number) => Math.round(value * 10) / 10;

function idleRange({ dozing, mood, docked }: FoxBody, isActive: boolean): [least: number, most: number] {
  if (dozing) return [5000, 9000];
  if (mood === 'asleep') return [9000, 15_000];
  if (docked) return [7000, 11_000];
  if (mood === 'waking') return [2500, 4000];
  return isActive ? [3500, 6500] : [4000, 8000];
}

/**
 * Brings the fox to life. It breathes while somebody is near, moves now and then while it is alone, dozes off when the
 * user is away, and looks after the pointer.
 */
export function createFoxAnimator(environment: FoxEnvironment, state: FoxState) {
  const { now, random, schedule } = environment;
  const body = createBody(environment, state);
  const { move, eyes, rest } = body;
  const idle = createTimers(schedule);
  const reactions = createTimers(schedule);
  const doze = createTimers(schedule);
  let loops: FoxMotion[] = [];
  let isVisible = true;
  let isOver = false;
  let hasJustWoken = false;
  let lastActive = now();
  let lastInput = Number.NEGATIVE_INFINITY;

  const isActive = () => now() - lastActive < activityMs;

  function stopLoops(): void {
    for (const loop of loops) loop.stop();
    loops = [];
    idle.cancel();
  }

  function planIdle(): void {
    const [least, most] = idleRange(body, isActive());
    idle.after(least + random() * (most - least), () => {
      if (!body.dragging && isVisible) playIdle(body, { random, later: idle.after, isActive: isActive() });
      planIdle();
    });
  }

  /** Notices that may have come meanwhile keep it lively. */
  function watchCalm(): void {
    const left = activityMs - (now() - lastActive);
    if (left > 0) idle.after(left, watchCalm);
    else restartLoops();
  }

  function restartLoops(): void {
    const wasLooping = loops.length > 0;
    stopLoops();
    if (body.reduce) {
      if (wasLooping) move('breath', { transform: breathPose() });
      return;
    }
    if (!isVisible || body.dragging) return;
    if (!body.dozing && isActive()) {
      const { poses, duration } = breathing[body.mood];
      if (body.mood !== 'ready' || !body.docked) {
        loops = [move('breath', { transform: poses }, { duration, ease: 'easeInOut', isEndless: true })];
      }
      watchCalm();
    } else if (!body.dozing) {
      move('breath', { transform: breathPose() }, { duration: 0.4 });
    }
    planIdle();
  }

  function markActive(): void {
    const wasCalm = !isActive();
    lastActive = now();
    if (wasCalm) restartLoops();
  }

  function restartDoze(): void {
    doze.cancel();
    if (body.mood === 'ready' && isVisible && !body.reduce) doze.after(dozeMs, fallAsleep);
  }

  function fallAsleep(): void {
    if (body.dragging || body.dozing) return;
    body.dozing = true;
    stopLoops();
    for (const part of ['happy', 'mouthSmile', 'mouthO'] as const) move(part, { opacity: 0 });
    const closing = [1, 0.45, 0.6, 0.2, 0.3, 0.08].map(openness => eyePose(openness));
    eyes({ opacity: 1 });
    eyes({ transform: closing }, { duration: 3, ease: 'easeInOut' });
    move('breath', { transform: breathPose() }, { duration: 0.4 });
    planIdle();
  }

  function wake({ animated }: { animated: boolean }): void {
    body.dozing = false;
    stopLoops();
    restartDoze();
    hasJustWoken = true;
    if (!animated) return;
    const { mood } = body;
    const opening = [eyePose(0.08), eyePose(1.18, 1.18), eyePose(1)];
    const jump = [breathPose(), breathPose({ y: -5, wide: 0.96, high: 1.06 }), breathPose()];
    move('mouthO', { opacity: 1 });
    move('breath', { transform: jump }, { duration: 0.45 });
    void eyes({ transform: opening }, { duration: 0.45 }).finished.then(() => {
      if (isOver || body.mood !== mood || body.dozing || body.dragging) return;
      rest();
      restartLoops();
    });
  }

  /** After something that took the fox out of its pose. */
  function recover(): void {
    rest();
    restartLoops();
  }

  function sleepDeeply(): void {
    stopLoops();
    reactions.cancel();
    doze.cancel();
    body.dozing = false;
  }

  const operations = {
    setState(next: FoxState): void {
      const isSame = next.mood === body.mood && next.docked === body.docked && next.reduce === body.reduce;
      if (isSame) return;
      Object.assign(body, next, { dozing: false });
      if (!body.dragging) rest();
      lastActive = now();
      restartLoops();
      restartDoze();
    },
    setVisible(visible: boolean): void {
      if (visible === isVisible) return;
      isVisible = visible;
      if (!visible) {
        sleepDeeply();
        return;
      }
      if (!body.dragging) rest();
      restartLoops();
      restartDoze();
    },
    userInput(): void {
      if (body.dozing) wake({ animated: true });
      else if (now() - lastInput >= inputPauseMs) {
        lastInput = now();
        restartDoze();
      }
    },
    /** How far the pointer is from the fox's eyes, in pixels. */
    pointerAt(dx: number, dy: number): void {
      const { reduce, mood, dragging, hovered, dozing } = body;
      if (reduce || mood === 'asleep' || dragging || hovered || dozing) {
        body.lookAhead();
        return;
      }
      const distance = Math.hypot(dx, dy);
      if (distance <= nearby) markActive();
      const strength = distance > 0 ? Math.min(1, distance / 160) / distance : 0;
      body.lookTo(rounded(dx * strength), rounded(dy * strength));
    },
    hoverStart(): void {
      body.hovered = true;
      if (body.dozing) wake({ animated: true });
      else if (!body.dragging) body.hover();
      markActive();
    },
    hoverEnd(): void {
      body.hovered = false;
      if (body.dragging) return;
      if (body.dozing) wake({ animated: false });
      if (!body.docked || hasJustWoken) rest();
      else move('rig', { x: 0 });
      if (hasJustWoken) restartLoops();
      hasJustWoken = false;
    },
    pressStart(): void {
      body.pressed = true;
      move('squash', { transform: 'scale(1.07, 0.88)' }, 'snappy');
      markActive();
    },
    pressEnd(): void {
      if (!body.pressed) return;
      body.pressed = false;
      move('squash', { transform: 'scale(1, 1)' }, 'bouncy');
    },
    dragStart(): void {
      if (body.dozing) wake({ animated: false });
      operations.pressEnd();
      body.dragging = true;
      stopLoops();
      reactions.cancel();
      body.lift();
    },
    /** How fast it is carried to the right, in pixels for each ms. */
    dragMove(velocity: number): void {
      if (!body.dragging) return;
      move('rig', { rotate: clamp(9 * velocity, 12) }, 'look');
      move('tail', { rotate: clamp(-14 * velocity, 20) }, 'look');
    },
    dragEnd(): void {
      if (!body.dragging) return;
      body.dragging = false;
      body.land();
      reactions.after(300, recover);
    },
    celebrate(): void {
      markActive();
      if (!body.reduce) body.celebrate(reactions.after, () => isOver);
    },
    startle(): void {
      markActive();
      if (body.reduce) return;
      eyes({ transform: eyePose(1) });
      move('mouthSmile', { opacity: 0 });
      move('mouthO', { opacity: 1 });
      reactions.after(650, () => body.dragging || rest());
    },
    refuse(): void {
      markActive();
      if (!body.reduce) body.shakeHead();
    },
    /** The fox has slid to its place. */
    settle(): void {
      const squash = ['scale(1, 1)', 'scale(1.08, 0.92)', 'scale(1, 1)'];
      if (!body.reduce) move('squash', { transform: squash }, { duration: 0.35 });
    },
    dispose(): void {
      sleepDeeply();
      isOver = true;
    },
  };

  rest();
  restartLoops();
  restartDoze();
  return guarded(operations, () => isOver);
}

export type FoxAnimator = ReturnType<typeof createFoxAnimator>;

/** The same operations, which do nothing once the animator has ended. */
function guarded<Operations extends object>(operations: Operations, isOver: () => boolean): Operations {
  const guard =
    (operation: (...args: unknown[]) => void) =>
    (...args: unknown[]) => {
      if (!isOver()) operation(...args);
    };
  return Object.fromEntries(
    Object.entries(operations).map(([name, operation]) => [name, guard(operation)]),
  ) as Operations;
}
