import { createListeners } from '@/common/listeners';
import { snapTimeToFrame } from '../../model/frames';
import { clamp } from '../../model/numbers';
import {
  clampMediaTime,
  type MediaTime,
  mediaTimeFromSeconds,
  mediaTimeToSeconds,
  ZERO_TIME,
} from '../../model/time';
import type { SceneTracks } from '../../model/tracks';
import type { EditorCore } from '../EditorCore';
import { Notifier } from '../notifier';

/** The picture comes back to the sound in about this time, however few frames a busy page draws. */
const LEAD_CORRECTION_MS = 330;
const MAX_LEAD_MS = 100;

/** The playhead, its clock and the master volume. Subscribers don't hear of the clock's ticks. */
export class PlaybackManager extends Notifier {
  private isPlaying = false;
  private currentTime = ZERO_TIME;
  private tracksAtSeek?: SceneTracks;
  private volume = 1;
  private previousVolume = 1;
  private isScrubbing = false;
  private isScopeBound = false;
  private frameRequest: number | null = null;
  private playbackStartWallTime = 0;
  private playbackStartTime = ZERO_TIME;
  private followedSoundAt = 0;
  private readonly updateListeners = createListeners<[time: MediaTime]>();
  private readonly seekListeners = createListeners<[time: MediaTime]>();

  /** Hears of every tick of the clock, with a time that isn't snapped to a frame. */
  readonly onUpdate = this.updateListeners.add;

  /** Hears of every jump of the playhead. */
  readonly onSeek = this.seekListeners.add;

  constructor(private readonly editor: EditorCore) {
    super();
  }

  /** Keeps the playhead within the timeline from now on, however that changes. */
  bindTimelineScope(): void {
    if (this.isScopeBound) return;
    this.isScopeBound = true;
    this.editor.timeline.subscribe(this.reconcile);
    this.editor.scenes.subscribe(this.reconcile);
    this.reconcile();
  }

  getIsPlaying(): boolean {
    return this.isPlaying;
  }

  getCurrentTime(): MediaTime {
    return this.currentTime;
  }

  /** Where the running clock stands this instant. The playhead only follows it once per display frame. */
  getClockTime(): MediaTime {
    if (!this.isPlaying) return this.currentTime;
    const seconds = (performance.now() - this.playbackStartWallTime) / 1000;
    return this.playbackStartTime + mediaTimeFromSeconds({ seconds });
  }

  play(): void {
    const end = this.editor.timeline.getFilmDuration();
    if (end <= 0) return;
    if (this.currentTime >= end) this.seek({ time: ZERO_TIME });
    this.cancelFrame();
    this.isPlaying = true;
    this.restartClock();
    this.tick();
    this.notify();
  }

  pause(): void {
    this.isPlaying = false;
    this.cancelFrame();
    this.notify();
  }

  toggle(): void {
    if (this.isPlaying) this.pause();
    else this.play();
  }

  /** The cut as it was when the user put the playhead where it is. What has come there since is his work of the moment. */
  getTracksAtSeek(): SceneTracks | undefined {
    return this.tracksAtSeek;
  }

  /** Stays within the timeline, and isn't snapped to a frame. */
  seek({ time }: { time: MediaTime }): void {
    this.tracksAtSeek = this.editor.timeline.getTracks();
    this.goAlong({ time });
  }

  /** As `seek`, for a playhead that goes along with what the user has just cut. */
  goAlong({ time }: { time: MediaTime }): void {
    this.currentTime = clampMediaTime({ time, min: ZERO_TIME, max: this.editor.timeline.getTotalDuration() });
    this.restartClock();
    this.notify();
    this.seekListeners.call(this.currentTime);
  }

  getVolume(): number {
    return this.volume;
  }

  isMuted(): boolean {
    return this.volume === 0;
  }

  setVolume({ volume }: { volume: number }): void {
    this.volume = clamp(volume, 0, 1);
    if (this.volume > 0) this.previousVolume = this.volume;
    this.notify();
  }

  mute(): void {
    this.setVolume({ volume: 0 });
  }

  unmute(): void {
    this.setVolume({ volume: this.previousVolume });
  }

  toggleMute(): void {
    if (this.isMuted()) this.unmute();
    else this.mute();
  }

  getIsScrubbing(): boolean {
    return this.isScrubbing;
  }

  setScrubbing({ isScrubbing }: { isScrubbing: boolean }): void {
    this.isScrubbing = isScrubbing;
    this.notify();
  }

  private restartClock(): void {
    this.playbackStartWallTime = performance.now();
    this.followedSoundAt = this.playbackStartWallTime;
    this.playbackStartTime = this.currentTime;
  }

  /**
   * The speakers keep a time of their own, a little faster or slower than the page's. The picture follows the sound:
   * smoothly, since a step would be seen, and at once only when they are far apart.
   */
  private followSound(): void {
    const heard = this.editor.audio.getHeardSeconds();
    const now = performance.now();
    const share = Math.min(1, (now - this.followedSoundAt) / LEAD_CORRECTION_MS);
    this.followedSoundAt = now;
    if (heard === null) return;
    const leadMs = (mediaTimeToSeconds({ time: this.getClockTime() }) - heard) * 1000;
    this.playbackStartWallTime += Math.abs(leadMs) > MAX_LEAD_MS ? leadMs : leadMs * share;
  }

  private cancelFrame(): void {
    if (this.frameRequest !== null) cancelAnimationFrame(this.frameRequest);
    this.frameRequest = null;
  }

  private readonly tick = (): void => {
    if (!this.isPlaying) return;
    this.followSound();
    // Where the sound is behind, the picture waits for it.
    const time = Math.max(this.getClockTime(), this.currentTime);
    const fps = this.editor.project.getActiveOrNull()?.settings.fps;
    const snapped = fps ? snapTimeToFrame({ time, fps }) : time;
    const end = this.editor.timeline.getFilmDuration();
    if (snapped >= end) {
      this.pause();
      // The user may have gone further, to something that is muted or hidden.
      this.seek({ time: Math.max(end, this.currentTime) });
      return;
    }
    this.currentTime = snapped;
    // Asked for first: a listener may pause, or throw.
    this.frameRequest = requestAnimationFrame(this.tick);
    this.updateListeners.call(time);
  };

  private readonly reconcile = (): void => {
    const end = this.editor.timeline.getTotalDuration();
    if (this.currentTime > end) {
      this.isPlaying = false;
      this.cancelFrame();
      this.seek({ time: end });
    } else if (this.isPlaying && this.currentTime === end) {
      this.pause();
    }
  };
}
