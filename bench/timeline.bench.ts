/** Frame times of the timeline's gestures in a cut of 500 clips and two hours, against one of 20 clips. */

import { audioClip, type GivenTracks, seconds, textClip, track, videoClip } from '@tests/builders/cut';
import { fillCut, openCut } from '@tests/journeys/cutSteps';
import { newFilm, newSound } from '@tests/journeys/mediaFiles';
import { logIn, openProjectWith } from '@tests/journeys/steps';
import { printVerdict } from './measure';
import { startStudio } from './studio';

const LIMIT = 1.5;
const DROP_LIMIT_MS = 50;

/** Twelve tracks. Each opens with clips side by side; the rest of its clips are spread over the length. */
function cutOf(clips: number, length: number): GivenTracks {
  const tracks = Array.from({ length: 12 }, (_, row) => {
    const count = Math.ceil((clips - row) / 12);
    const build = row < 4 ? textClip : row < 9 ? videoClip : audioClip;
    const elements = Array.from({ length: count }, (_, index) => {
      const at = row === 8 || index < 2 ? index * 3 : Math.round(((length - 3) * index) / (count - 1));
      return build(`${row}-${index}`, { at, length: 3, trimEnd: seconds(1) });
    });
    return track(`row${row}`, elements);
  });
  return { overlay: tracks.slice(0, 8), main: tracks[8], audio: tracks.slice(9) };
}

/** Runs in the editor's frame: one input per display frame. Answers the 95th percentile, and the time of the release. */
const measureGesture = (gesture: string) => `(async gesture => {
  const frame = () => new Promise(requestAnimationFrame);
  const viewport = document.querySelector('[data-timeline-viewport]');
  const { playback } = TavrelCut.editor;
  viewport.scrollTo(0, 0);
  playback.seek({ time: 0 });
  await frame(); await frame();
  const grip = viewport.querySelector('[data-element-id="1-1"] > ' + (gesture === 'trimming' ? '[data-side="right"]' : '[role="button"]'));
  const { x, y } = grip.getBoundingClientRect();
  const mouse = (type, right, down) => grip.dispatchEvent(new MouseEvent(type, { bubbles: true, clientX: x + 2 + right, clientY: y + 8 + down }));
  const isHeld = gesture === 'trimming' || gesture === 'dragging';
  if (isHeld) mouse('mousedown', 0, 0);
  if (gesture === 'playing') playback.play();
  const times = [];
  let last = await frame();
  for (let step = 1; step <= 80; step++) {
    if (gesture === 'scrolling') viewport.scrollLeft += step <= 40 ? 20 : -20;
    if (gesture === 'zooming') viewport.dispatchEvent(new WheelEvent('wheel', { bubbles: true, ctrlKey: true, deltaY: step > 20 && step <= 60 ? -20 : 20 }));
    if (gesture === 'zooming out to the whole cut') viewport.dispatchEvent(new WheelEvent('wheel', { bubbles: true, ctrlKey: true, deltaY: 30 }));
    if (isHeld) mouse('mousemove', step * 4, Math.min(step, 32));
    const now = await frame();
    times.push(now - last);
    last = now;
  }
  playback.pause();
  const released = performance.now();
  if (isHeld) mouse('mouseup', 320, 32);
  await Promise.resolve();
  viewport.getBoundingClientRect();
  const release = performance.now() - released;
  if (isHeld && !TavrelCut.editor.command.canUndo()) throw new Error(gesture + ' changed nothing');
  return { frame: times.sort((a, b) => a - b)[76], release };
})(${JSON.stringify(gesture)})`;

const { folder, sandbox, host, browser, stop } = await startStudio();

try {
  const page = await browser.newPage({ viewport: { width: 1400, height: 900 } });
  await page.goto(await host.address());
  await logIn({ page, sandbox });
  await openProjectWith({ page, folder }, { nodes: [] });
  const editor = await openCut({ page });
  const media = {
    film: await newFilm({ folder }, '浪', { seconds: 4 }),
    sound: await newSound({ folder }, '旁白'),
  };
  await fillCut(editor, { media });
  const measure = async (cut: GivenTracks, gesture: string) => {
    await fillCut(editor, cut);
    return editor.evaluate<{ frame: number; release: number }>(measureGesture(gesture));
  };
  const [short, long] = [cutOf(20, 6), cutOf(500, 7200)];
  for (const gesture of [
    'scrolling',
    'zooming',
    'dragging',
    'trimming',
    'playing',
    'zooming out to the whole cut',
  ]) {
    const [few, many] = [await measure(short, gesture), await measure(long, gesture)];
    const ratio = many.frame / few.frame;
    const times = `${many.frame.toFixed(1)} ms, ${few.frame.toFixed(1)} ms`;
    printVerdict(
      `${gesture}, 500 clips: ${ratio.toFixed(2)} × 20 clips (limit ${LIMIT}; ${times})`,
      ratio <= LIMIT,
    );
    if (gesture === 'dragging')
      printVerdict(
        `drop, 500 clips: ${many.release.toFixed(1)} ms (limit ${DROP_LIMIT_MS})`,
        many.release <= DROP_LIMIT_MS,
      );
  }
} finally {
  await stop();
}
