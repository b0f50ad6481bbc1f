import { eyePose, moodPoses, timings } from './poses';
import type { FoxEnvironment, FoxMotion, FoxPart, FoxState, FoxTarget, FoxTiming } from './records';

type Timing = FoxTiming | keyof typeof timings;

type Later = (ms: number, deed: () => void) => void;

const lastOf = (target: FoxTarget): FoxTarget =>
  Object.fromEntries(
    Object.entries(target).map(([name, value]) => [name, Array.isArray(value) ? value.at(-1) : value]),
  );

/** The fox's body: what it knows of itself, and the poses that it can take. */
export function createBody({ animate, parts }: FoxEnvironment, state: FoxState) {
  /** Where it looks, while it follows the pointer. */
  let gaze: string | undefined;

  function move(part: FoxPart, target: FoxTarget, timing: Timing = 'soft'): FoxMotion {
    const given = typeof timing === 'string' ? timings[timing] : timing;
    return body.reduce
      ? animate(parts[part], lastOf(target), { duration: 0 })
      : animate(parts[part], target, given);
  }

  function eyes(target: FoxTarget, timing?: Timing): FoxMotion {
    move('eyeL', target, timing);
    return move('eyeR', target, timing);
  }

  const faceX = () => (body.docked ? -2 : 0);

  function showHappy(isHappy: boolean): void {
    eyes({ opacity: isHappy ? 0 : 1 }, { duration: 0.12 });
    move('happy', { opacity: isHappy ? 1 : 0 }, { duration: 0.12 });
  }

  function showSmile(): void {
    move('mouthO', { opacity: 0, transform: 'scale(1, 1)' }, 'snappy');
    move('mouthSmile', { opacity: body.mood === 'asleep' ? 0 : 1 }, 'snappy');
  }

  const body = {
    ...state,
    hovered: false,
    pressed: false,
    dragging: false,
    dozing: false,
    move,
    eyes,
    showHappy,
    showSmile,
    /** The pose of its mood, and that of being looked at while the pointer is on it. */
    rest(): void {
      const { mood, docked } = body;
      const { eyes: openness, tilt, earL, earR, tail } = moodPoses[mood];
      gaze = undefined;
      if (!body.pressed) move('squash', { transform: 'scale(1, 1)' });
      move('shadow', { scale: 1, opacity: 1 });
      move('rig', { rotate: docked ? -8 : tilt, x: 0, y: mood === 'asleep' ? 1 : 0 });
      move('earL', { rotate: earL });
      move('earR', { rotate: earR });
      move('tail', { rotate: tail });
      move('armL', docked ? { rotate: -70, x: 2, y: -10 } : { rotate: 0, x: 0, y: 0 });
      move('armR', { rotate: 0 });
      move('face', { x: faceX(), y: 0 });
      move('gaze', { x: 0, y: 0 });
      eyes({ transform: eyePose(openness) });
      showHappy(false);
      showSmile();
      move('zz', { opacity: 0 });
      if (body.hovered) body.hover();
    },
    hover(): void {
      if (body.docked) return void move('rig', { x: -8 });
      if (body.mood === 'asleep') {
        move('eyeR', { transform: eyePose(0.85) });
        move('face', { x: 1.5 });
      } else if (body.mood === 'ready') {
        showHappy(true);
        move('earL', { rotate: 8 }, 'bouncy');
        move('earR', { rotate: -8 }, 'bouncy');
        move('armL', { rotate: -25 }, 'bouncy');
        move('armR', { rotate: 25 }, 'bouncy');
      }
    },
    /** Towards a direction; each part is 1 at most. */
    lookTo(x: number, y: number): void {
      const next = `${x} ${y}`;
      if (next === gaze) return;
      gaze = next;
      move('gaze', { x: 3.2 * x, y: 2.4 * y }, 'gaze');
      move('face', { x: faceX() + 1.6 * x, y: 1.2 * y }, 'gaze');
    },
    lookAhead(): void {
      if (gaze === undefined) return;
      gaze = undefined;
      if (body.hovered || body.dragging) return;
      move('gaze', { x: 0, y: 0 }, 'look');
      move('face', { x: faceX(), y: 0 }, 'look');
    },
    /** The fox is taken up. */
    lift(): void {
      move('shadow', { scale: 0.6, opacity: 0.5 });
      move('rig', { y: -7 }, 'snappy');
      showHappy(false);
      eyes({ transform: eyePose(1, 1.12) }, 'snappy');
      move('mouthSmile', { opacity: 0 }, 'snappy');
      move('mouthO', { opacity: 1 }, 'snappy');
      move('armL', { rotate: -60 }, 'bouncy');
      move('armR', { rotate: 60 }, 'bouncy');
      move('earL', { rotate: -14 }, 'bouncy');
      move('earR', { rotate: 14 }, 'bouncy');
    },
    land(): void {
      move('rig', { rotate: 0, x: 0, y: 0 }, 'bouncy');
      move('shadow', { scale: 1, opacity: 1 });
      const squash = ['scale(1, 1)', 'scale(1.1, 0.86)', 'scale(1, 1)'];
      move('squash', { transform: squash }, { duration: 0.42, times: [0, 0.35, 1] });
      eyes({ transform: eyePose(1) });
      move('armR', { rotate: 0 });
    },
    celebrate(later: Later, isOver: () => boolean): void {
      const { mood } = body;
      showHappy(true);
      move('rig', { y: [0, -7, 0] }, { duration: 0.42, ease: ['easeOut', 'easeIn'] });
      later(380, () => move('squash', { transform: 'scale(1.07, 0.9)' }, 'snappy'));
      later(470, () => move('squash', { transform: 'scale(1, 1)' }, 'bouncy'));
      move('earL', { rotate: [0, 10, 0] }, { duration: 0.5 });
      move('earR', { rotate: [0, -10, 0] }, { duration: 0.5 });
      const wag = move('tail', { rotate: [0, 18, -12, 14, -6, 0] }, { duration: 0.8 });
      void wag.finished.then(() => {
        const isMeant = !isOver() && body.mood === mood && !body.dragging;
        if (isMeant && !(body.hovered && mood === 'ready')) showHappy(false);
      });
    },
    shakeHead(): void {
      const x = [0, -4, 4, -3, 3, -1.5, 0].map(shift => faceX() + shift);
      move('face', { x }, { duration: 0.4 });
      const tilt = body.docked ? -8 : moodPoses[body.mood].tilt;
      move('rig', { rotate: [0, -3, 3, -2, 0].map(turn => tilt + turn) }, { duration: 0.4 });
    },
  };
  return body;
}

export type FoxBody = ReturnType<typeof createBody>;
