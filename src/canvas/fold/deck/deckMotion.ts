import { prefersReducedMotion } from '@/kit/reducedMotion';
import { currentDeckIndex, getDeckFaces, setDeckIndex } from '../faces/foldDeckStores';
import {
  type DeckCardPose,
  flipRoles,
  flownPose,
  type Jump,
  jumpTo,
  poseTransform,
  type Role,
  restPoses,
  type Side,
  swipePoses,
  wrapIndex,
} from './deckPoses';

const durations = { flyA: 130, flyB: 190, leaveFade: 140, back: 220 };

const lasting = (ms: number) => (prefersReducedMotion() ? 0 : ms);

interface DeckStage {
  deckId: string;
  /** Holds the cards, each with its `data-role`. */
  element(): HTMLElement | null;
  /** Asks for the cards to be drawn anew, for a jump or at rest. `layOut` follows. */
  redraw(jump?: Jump): void;
}

/** Moves the cards of one deck. It writes to their elements; the stores hear of a flip when that has ended. */
export function createDeckMotion({ deckId, element, redraw }: DeckStage) {
  let phase: 'resting' | 'preparing' | 'flipping' = 'resting';
  let queued: number | undefined;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let isLaidOut = false;

  const count = () => getDeckFaces(deckId).length;
  const card = (role: Role | 'ghost') => element()?.querySelector<HTMLElement>(`[data-role="${role}"]`);

  function pose(target: HTMLElement | null | undefined, to: DeckCardPose, ms = 0, opacity = 1) {
    if (!target) return;
    const fade = `opacity ${lasting(durations.leaveFade)}ms`;
    Object.assign(target.style, {
      transition: ms > 0 ? `transform ${lasting(ms)}ms var(--ease-out), ${fade}` : fade,
      transform: poseTransform(to),
      zIndex: to.z,
      opacity,
    });
  }

  function rest(ms = 0) {
    for (const role of [0, 1, 2, 'ghost'] as const) {
      const target = card(role);
      if (isLaidOut && target && !target.style.transform) {
        target.animate({ opacity: [0, 1] }, lasting(durations.leaveFade));
      }
      pose(target, restPoses[role === 'ghost' ? 2 : role], ms);
    }
    isLaidOut = true;
  }

  function flip(side: Side, target = wrapIndex(currentDeckIndex(deckId) - side, count())) {
    const { flyA, flyB } = durations;
    const { incoming, other } = flipRoles(side, count());
    // Cards may leave the deck in the meantime.
    const targetId = getDeckFaces(deckId)[target]?.id;
    phase = 'flipping';
    // The browser must know where the cards lie before it can move them from there.
    element()?.getBoundingClientRect();
    pose(card(0), flownPose(side), flyA);
    pose(card(incoming), { ...restPoses[0], z: 4 }, flyA + flyB);
    if (other !== incoming) pose(card(other), { ...restPoses[other], z: 1 }, flyA, 0);

    function end() {
      phase = 'resting';
      const index = getDeckFaces(deckId).findIndex(({ id }) => id === targetId);
      if (index >= 0) setDeckIndex(deckId, index);
      redraw();
    }
    timer = setTimeout(() => {
      pose(card(0), restPoses[other], flyB);
      timer = setTimeout(end, lasting(flyB));
    }, lasting(flyA));
  }

  /** Turns to a card. Of the requests that come during a flip, the last one is carried out when the flip ends. */
  function requestFlip(index: number) {
    if (count() < 2) return;
    const target = wrapIndex(index, count());
    const current = currentDeckIndex(deckId);
    if (phase !== 'resting') queued = target;
    else if (target !== current) {
      phase = 'preparing';
      redraw(jumpTo(target, current, count()));
    }
  }

  return {
    flip,
    requestFlip,
    isBusy: () => phase !== 'resting',
    canFlip: () => count() > 1,
    snapBack: () => rest(durations.back),

    /** The cards have been drawn anew. */
    layOut(jump?: Jump) {
      if (phase === 'flipping') return;
      rest();
      if (jump) flip(jump.side, jump.target);
      else if (phase === 'resting' && queued !== undefined) {
        const next = queued;
        queued = undefined;
        requestFlip(next);
      }
    },

    follow(side: Side, distance: number) {
      const { incoming, other, slot } = flipRoles(side, count());
      const poses = swipePoses(side, distance, slot);
      pose(card(0), poses.front);
      pose(card(incoming), poses.incoming);
      if (other !== incoming) pose(card(other), { ...restPoses[other], z: 1 });
      // A deck of two has one other card: it and its ghost change places when the card must come from the other side.
      else pose(card('ghost'), { ...restPoses[slot === 1 ? 2 : 1], z: 1 });
    },

    stop() {
      clearTimeout(timer);
      phase = 'resting';
    },
  };
}

export type DeckMotion = ReturnType<typeof createDeckMotion>;
