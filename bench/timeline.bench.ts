/** The work for a frame of the timeline's gestures in a cut of 500 clips, against one of 20 clips. Both last two hours. */

import { audioClip, type GivenTracks, seconds, textClip, track, videoClip } from '@tests/builders/cut';
import { fillCut, openCut } from '@tests/journeys/cutSteps';
import { newFilm, newSound } from '@tests/journeys/mediaFiles';
import { logIn, openProjectWith } from '@tests/journeys/steps';
import { workInFrames } from './longestTask';
import { compareTimes, median, printVerdict } from './measure';
import { startStudio } from './studio';

const LENGTH = 7200;
const LIMIT = 1.5;
const DROP_LIMIT_MS = 50;

/** Twelve tracks. Most open with clips side by side; the rest of their clips are spread over the length. */
function cutOf(clips: number): GivenTracks {
  const tracks = Array.from({ length: 12 }, (_, row) => {
    // Deals the clips out row by row, so the counts add up exactly: of 500 clips, rows 0 to 7 get
    // 42 each and rows 8 to 11 get 41; of 20, they get 2 and 1.
    const count = Math.ceil((clips - row) / 12);
    const build = row < 4 ? textClip : row < 9 ? videoClip : audioClip;
    const elements = Array.from({ length: count }, (_, index) => {
      // Row 8, the main track, has no gaps. Row 0 opens with one clip instead of two, so in the
      // small cut its second clip goes to the far end and that cut reaches the full length too.
      const isAtStart = row === 8 || index < (row === 0 ? 1 : 2);
      // The last clip of a spread row starts at 7197 and ends at 7200. A row with a single clip
      // doesn't divide by zero here, since index 0 counts as being at the start.
      const at = isAtStart ? index * 3 : Math.round(((LENGTH - 3) * index) / (count - 1));
      return build(`${row}-${index}`, { at, length: 3, trimEnd: seconds(1) });
    });
    return track(`row${row}`, elements);
  });
  // These slices have to agree with the row numbers that choose the builder above: text and video
  // up to row 7, video in row 8, audio from row 9.
  return { overlay: tracks.slice(0, 8), main: tracks[8], audio: tracks.slice(9) };
}

/** Runs in the editor's frame: one input per display frame. Answers the time of the release. */
const playGesture = (gesture: string) => `(async gesture => {
  const frame = () => new Promise(requestAnimationFrame);
  const viewport = document.querySelector('[data-timeline-viewport]');
  const { playback } = TavrelCut.editor;
  const zoom = deltaY => viewport.dispatchEvent(new WheelEvent('wheel', { bubbles: true, ctrlKey: true, deltaY }));
  if (gesture === 'zooming out to the whole cut') {
    // The last round has left it there. From the whole cut, so far in that a second is some 50 pixels wide.
    for (let step = 0; step < 100; step++) zoom(30);
    for (let step = 0; step < 60; step++) zoom(-30);
  }
  viewport.scrollTo(0, 0);
  playback.seek({ time: 0 });
  await frame(); await frame();
  const grip = viewport.querySelector('[data-element-id="1-1"] > ' + (gesture === 'trimming' ? '[data-side="right"]' : '[role="button"]'));
  const { x, y } = grip.getBoundingClientRect();
  const mouse = (type, right, down) => grip.dispatchEvent(new MouseEvent(type, { bubbles: true, clientX: x + 2 + right, clientY: y + 8 + down }));
  const isHeld = gesture === 'trimming' || gesture === 'dragging';
  if (isHeld) mouse('mousedown', 0, 0);
  if (gesture === 'playing') playback.play();
  await frame();
  for (let step = 1; step <= 80; step++) {
    performance.mark('frame');
    if (gesture === 'scrolling') viewport.scrollLeft += step <= 40 ? 20 : -20;
    if (gesture === 'zooming') zoom(step > 20 && step <= 60 ? -20 : 20);
    if (gesture === 'zooming out to the whole cut') zoom(30);
    if (isHeld) mouse('mousemove', step * 4, Math.min(step, 32));
    await frame();
  }
  performance.mark('frame');
  playback.pause();
  const released = performance.now();
  if (isHeld) mouse('mouseup', 320, 32);
  await Promise.resolve();
  viewport.getBoundingClientRect();
  const release = performance.now() - released;
  if (isHeld && !TavrelCut.editor.command.canUndo()) throw new Error(gesture + ' changed nothing');
  return release;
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
    // The release time leaves the callback through this variable, because the value of
    // workInFrames is the list of frame times.
    let release = Number.NaN;
    // playGesture sets 81 marks around its 80 steps. With one time for each step, index 76 of the
    // sorted times leaves three slower frames above it; with fewer than 77 times the result is
    // NaN.
    const times = await workInFrames(page, async () => {
      release = await editor.evaluate<number>(playGesture(gesture));
    });
    // The 95th percentile.
    return { frame: times.sort((a, b) => a - b)[76] ?? Number.NaN, release };
  };
  const [few, many] = [cutOf(20), cutOf(500)];
  // Zooming out to the whole cut comes last because it ends far out, and the other gestures don't
  // set the zoom before they begin. Plain zooming adds up to nothing: 20 steps of 20, 40 of -20
  // and 20 of 20.
  for (const gesture of [
    'scrolling',
    'zooming',
    'dragging',
    'trimming',
    'playing',
    'zooming out to the whole cut',
  ]) {
    const releases: number[] = [];
    await compareTimes({
      name: `${gesture}, 500 clips`,
      reference: '20 clips',
      limit: LIMIT,
      rounds: 3,
      // Hands back the frame time for the comparison and keeps the release time aside, for the
      // median below.
      async ours() {
        const { frame, release } = await measure(many, gesture);
        releases.push(release);
        return frame;
      },
      theirs: async () => (await measure(few, gesture)).frame,
    });
    const drop = median(releases);
    // A drop is judged by fixed milliseconds, not against the small cut.
    if (gesture === 'dragging')
      printVerdict(`drop, 500 clips: ${drop.toFixed(1)} ms (limit ${DROP_LIMIT_MS})`, drop <= DROP_LIMIT_MS);
  }
} finally {
  // Runs also when a gesture throws because it changed nothing, so the studio doesn't outlive a
  // failed run.
  await stop();
}
