import { clampMediaTime, type MediaTime, ZERO_TIME } from '../../model/time';
import type { EditorCore } from '../EditorCore';
import { Listeners, Notifier } from '../notifier';

/** The playhead. */
export class PlaybackManager extends Notifier {
  private currentTime = ZERO_TIME;
  private readonly seekListeners = new Listeners<[time: MediaTime]>();

  /** Hears of every jump of the playhead. */
  readonly onSeek = this.seekListeners.add;

  constructor(private readonly editor: EditorCore) {
    super();
  }

  getCurrentTime(): MediaTime {
    return this.currentTime;
  }

  /** Stays within the timeline, and isn't snapped to a frame. */
  seek({ time }: { time: MediaTime }): void {
    this.currentTime = clampMediaTime({ time, min: ZERO_TIME, max: this.editor.timeline.getTotalDuration() });
    this.notify();
    this.seekListeners.call(this.currentTime);
  }
}
