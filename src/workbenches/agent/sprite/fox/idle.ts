import type { FoxBody } from './body';
import { breathPose, eyePose, moodPoses } from './poses';

interface Moment {
  random(): number;
  later(ms: number, deed: () => void): void;
  isActive: boolean;
}

function blinkOnce({ mood, hovered, eyes }: FoxBody): void {
  // A fox under the pointer has two happy arcs for eyes.
  if (hovered && mood === 'ready') return;
  const open = eyePose(moodPoses[mood].eyes);
  const duration = mood === 'waking' ? 0.5 : 0.16;
  eyes({ transform: [open, eyePose(0.1), open] }, { duration, ease: 'easeInOut' });
}

function blink(body: FoxBody, { random, later }: Moment): void {
  blinkOnce(body);
  if (random() < 0.25) later(220, () => blinkOnce(body));
}

function nod({ move }: FoxBody): void {
  const poses = [
    breathPose(),
    breathPose({ y: 2.5, wide: 1.01, high: 0.95 }),
    breathPose({ y: 2.8, wide: 1.01, high: 0.95 }),
    breathPose(),
  ];
  const ease = ['easeIn', 'linear', 'easeOut'];
  move('breath', { transform: poses }, { duration: 2.2, times: [0, 0.7, 0.85, 1], ease });
}

function snore({ move }: FoxBody): void {
  move('zz', { opacity: [0, 1, 1, 0], y: [4, 0, -4, -8] }, { duration: 2.2 });
}

function peek(body: FoxBody, moment: Moment): void {
  const out = breathPose({ x: -6 });
  const poses = [breathPose(), out, out, breathPose()];
  body.move('breath', { transform: poses }, { duration: 1.4, times: [0, 0.25, 0.7, 1] });
  moment.later(500, () => blinkOnce(body));
}

function lookAround({ move, eyes }: FoxBody): void {
  const timing = { duration: 2.6, times: [0, 0.15, 0.42, 0.58, 0.85, 1], ease: 'easeInOut' };
  eyes({ transform: [0, -2.2, -2.2, 2.2, 2.2, 0].map(shift => eyePose(1, 1, shift)) }, timing);
  move('breath', { transform: [0, -3, -3, 3, 3, 0].map(tilt => breathPose({ tilt })) }, timing);
}

function fidget({ move }: FoxBody, { later }: Moment): void {
  move('earR', { rotate: [0, -16, 5, 0] }, { duration: 0.45 });
  later(300, () => move('tail', { rotate: [0, 12, -7, 0] }, { duration: 0.9 }));
}

function yawn(body: FoxBody): void {
  const { mood, move, eyes } = body;
  const timing = { duration: 1.8, times: [0, 0.3, 0.7, 1], ease: 'easeInOut' };
  const wide = breathPose({ y: -1.5, wide: 0.97, high: 1.06 });
  move('mouthSmile', { opacity: 0 }, 'snappy');
  move('mouthO', { opacity: 1 }, 'snappy');
  eyes({ transform: [1, 0.2, 0.2, 1].map(openness => eyePose(openness)) }, timing);
  move('breath', { transform: [breathPose(), wide, wide, breathPose()] }, timing);
  const stretch = ['scale(1, 1)', 'scale(1.5, 2)', 'scale(1.5, 2)', 'scale(1, 1)'];
  void move('mouthO', { transform: stretch }, timing).finished.then(() => {
    if (body.mood === mood && !body.dragging && !body.dozing) body.showSmile();
  });
}

/** Plays more than a blink, for a lively fox. */
function playLively(body: FoxBody, moment: Moment): void {
  const chance = moment.random();
  if (chance < 0.55) blink(body, moment);
  else if (chance < 0.75) lookAround(body);
  else if (chance < 0.9) fidget(body, moment);
  else yawn(body);
}

/** Plays one of the things that the fox does by itself. */
export function playIdle(body: FoxBody, moment: Moment): void {
  if (body.dozing) nod(body);
  else if (body.mood === 'asleep') snore(body);
  else if (body.docked) peek(body, moment);
  else if (body.mood !== 'ready' || moment.isActive) blink(body, moment);
  else playLively(body, moment);
}
