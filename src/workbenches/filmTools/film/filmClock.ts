import { wait } from '@/common/async';
import { createListeners } from '@/common/listeners';
import { clamp } from '@/common/numbers';

/** A player that knows which frame it shows, and moves to frames. */
export interface FilmClock {
  /** When the shown frame begins, or the one that it is about to show. */
  time(): number;
  /** Told of every frame that is shown. Answers how to stop. */
  subscribe(listener: (time: number) => void): () => void;
  /** Shows the frame of this time, and answers when it begins. While it looks for one, only the newest wish is kept. */
  show(time: number): Promise<number>;
  step(frames: number): Promise<number>;
  stop(): void;
}

/** How long a player that has found its place may take to draw it. */
const drawingMs = 200;

/** `readFps` is asked anew each time: a film's rate can become known while it is already being cut. */
export function createFilmClock(video: HTMLVideoElement, readFps: () => number): FilmClock {
  const listeners = createListeners<[time: number]>();
  const running = new AbortController();
  const { signal } = running;
  let shown = beginOf(video.currentTime);
  let frameCount = 0;
  let wish: number | undefined;
  /** The time that the player is looking for, also when that is no mere wish any more. */
  let target: number | undefined;
  /** What was asked for last. */
  let asked = 0;
  let following: Promise<void> | undefined;
  let callback = 0;

  function tell(time: number) {
    shown = time;
    listeners.call(time);
  }

  /** Players count in millionths, or start a film a little late: what is meant is the frame. */
  function exactly(time: number): number {
    const fps = readFps();
    const onGrid = Math.round(time * fps) / fps;
    return Math.abs(onGrid - time) < 0.002 ? onGrid : time;
  }

  function watch() {
    callback = video.requestVideoFrameCallback((_, { mediaTime }) => {
      frameCount += 1;
      tell(exactly(mediaTime));
      watch();
    });
  }

  function beginOf(time: number): number {
    const fps = readFps();
    const last = Number.isFinite(video.duration) ? Math.ceil(video.duration * fps - 0.01) - 1 : Infinity;
    return clamp(Math.floor(time * fps + 0.01), 0, Math.max(0, last)) / fps;
  }

  async function seekTo(begin: number) {
    if (video.readyState === 0) return;
    const before = frameCount;
    const arriving = new AbortController();
    const arrival = new Promise<void>(resolve => {
      for (const type of ['seeked', 'emptied', 'error'])
        video.addEventListener(type, () => resolve(), arriving);
      signal.addEventListener('abort', () => resolve(), arriving);
    });
    // At the very begin of a frame rounding can show the one before.
    video.currentTime = begin + 0.5 / readFps();
    await arrival;
    arriving.abort();
    const deadline = performance.now() + drawingMs;
    while (frameCount === before && performance.now() < deadline && !signal.aborted) await wait(10);
    // A page in the background draws nothing.
    if (frameCount === before) tell(begin);
  }

  async function follow() {
    while (wish !== undefined && !signal.aborted) {
      const begin = wish;
      wish = undefined;
      await seekTo(begin);
    }
    following = undefined;
    target = undefined;
  }

  async function show(time: number): Promise<number> {
    asked = time;
    wish = beginOf(time);
    target = wish;
    following ??= follow();
    await following;
    return shown;
  }

  async function step(frames: number): Promise<number> {
    const before = shown;
    // Several steps in a row count from the frame that is on its way.
    let time = (target ?? shown) + frames / readFps();
    const isLooking = () => frames > 0 && asked === time && video.paused && time < video.duration;
    // Phones and screen recorders leave frames out. Where the one before is shown on, the step goes on too.
    while ((await show(time)) === before && isLooking()) time += 1 / readFps();
    return shown;
  }

  watch();
  return {
    time: () => target ?? shown,
    subscribe: listeners.add,
    show,
    step,
    stop() {
      running.abort();
      video.cancelVideoFrameCallback(callback);
    },
  };
}
