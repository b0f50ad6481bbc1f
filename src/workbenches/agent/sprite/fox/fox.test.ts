import { expect, test } from 'vitest';
import { createFoxAnimator } from './createFoxAnimator';
import { type FoxPart, type FoxState, type FoxTarget, type FoxTiming, foxParts } from './records';

interface Step {
  part: FoxPart;
  target: FoxTarget;
  timing: FoxTiming;
}

/** A fox in a world where time passes only when it is told to. */
function openWorld(state: Partial<FoxState> = {}, chance = 0.5) {
  let time = 0;
  const timers = new Set<{ at: number; deed: () => void }>();
  const steps: Step[] = [];
  const fox = createFoxAnimator(
    {
      parts: Object.fromEntries(foxParts.map(name => [name, name])) as never,
      now: () => time,
      random: () => chance,
      schedule(deed, ms) {
        const timer = { at: time + ms, deed };
        timers.add(timer);
        return () => timers.delete(timer);
      },
      animate(part, target, timing) {
        steps.push({ part: part as never, target, timing });
        return { stop: () => {}, finished: new Promise(() => {}) };
      },
    },
    { mood: 'ready', docked: false, reduce: false, ...state },
  );
  return {
    fox,
    timers,
    /** What moved during a deed. */
    during(deed: () => void): Step[] {
      steps.length = 0;
      deed();
      return [...steps];
    },
    pass(ms: number): void {
      const end = time + ms;
      for (;;) {
        const [next] = [...timers].filter(({ at }) => at <= end).sort((one, other) => one.at - other.at);
        if (!next) break;
        timers.delete(next);
        time = next.at;
        next.deed();
      }
      time = end;
    },
  };
}

const partsOf = (steps: Step[]) => new Set(steps.map(({ part }) => part));

test('a ready fox that is left alone dozes off, and the next key wakes it', () => {
  const { fox, during, pass } = openWorld();
  const closes = ({ part, timing }: Step) => part === 'eyeL' && timing.duration === 3;
  expect(during(() => pass(119_000)).some(closes)).toBe(false);
  fox.userInput();
  expect(during(() => pass(119_000)).some(closes)).toBe(false);
  expect(during(() => pass(2000)).some(closes)).toBe(true);
  expect(during(() => fox.userInput()).some(({ part }) => part === 'eyeL')).toBe(true);
});

test('nothing goes on in a hidden page, while it is carried, or after its end', () => {
  const { fox, timers, during, pass } = openWorld({}, 0.95);
  pass(20_000);
  fox.setVisible(false);
  expect(timers.size).toBe(0);
  fox.setVisible(true);
  expect(timers.size).toBeGreaterThan(0);

  fox.dragStart();
  expect(during(() => pass(60_000))).toEqual([]);
  const tilts = during(() => fox.dragMove(100)).map(({ target }) => target.rotate);
  expect(tilts).toEqual([12, -20]);
  fox.dragEnd();
  fox.dispose();
  expect(timers.size).toBe(0);
  expect(during(() => fox.celebrate())).toEqual([]);
});

test('with reduced motion poses are there at once, and reactions change nothing', () => {
  const { fox, during, timers } = openWorld({ reduce: true });
  expect(
    during(() => {
      fox.celebrate();
      fox.startle();
      fox.refuse();
    }),
  ).toEqual([]);
  const steps = during(() => fox.setState({ mood: 'asleep', docked: false, reduce: true }));
  expect(steps.length).toBeGreaterThan(0);
  expect(steps.every(({ timing }) => timing.duration === 0)).toBe(true);
  expect(timers.size).toBe(0);
});

test('a docked fox breathes not, but peeks out and blinks', () => {
  const { during, pass, fox } = openWorld();
  const docking = during(() => fox.setState({ mood: 'ready', docked: true, reduce: false }));
  expect(docking.some(({ timing }) => timing.isEndless)).toBe(false);
  expect(partsOf(during(() => pass(20_000)))).toEqual(new Set(['breath', 'eyeL', 'eyeR']));
});

test('it looks after the pointer, and only moves when it looks elsewhere', () => {
  const { fox, during } = openWorld();
  expect(during(() => fox.pointerAt(400, 0))).toMatchObject([
    { part: 'gaze', target: { x: 3.2, y: 0 } },
    { part: 'face', target: { x: 1.6, y: 0 } },
  ]);
  expect(during(() => fox.pointerAt(500, 1))).toEqual([]);
});
