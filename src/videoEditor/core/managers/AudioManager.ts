import { together } from '@/common/together';
import { editorLog } from '../../log';
import { SoundOutput } from '../../media/sound/SoundOutput';
import { SoundRun } from '../../media/sound/SoundRun';
import { SoundSources } from '../../media/sound/SoundSources';
import {
  buildPlaybackClips,
  type PlaybackClip,
  type SoundingTimeline,
  soundSignature,
} from '../../media/sound/soundClips';
import { mediaTimeToSeconds } from '../../model/time';
import type { EditorCore } from '../EditorCore';

/** The sound of the timeline while it plays. */
export class AudioManager {
  private output: SoundOutput | null = null;
  private run: SoundRun | null = null;
  private readonly sources = new SoundSources();
  /** Managers also notify when neither has changed. */
  private listed?: Partial<SoundingTimeline> & { clips: PlaybackClip[] };
  /** The `soundSignature` of the clips that are being played. */
  private signature = '';
  private playbackSessionId = 0;
  private wasPlaying = false;
  private wasScrubbing = false;
  private readonly stopFollowing: () => void;

  constructor(private readonly editor: EditorCore) {
    this.stopFollowing = together(
      editor.playback.subscribe(() => this.followPlayback()),
      editor.playback.onSeek(() => this.restart()),
      ...[editor.timeline, editor.scenes, editor.media].map(manager =>
        manager.subscribe(() => this.followEdit()),
      ),
    );
  }

  /** The latest peaks. From 1 on, the sound clips. */
  getOutputLevels(): [left: number, right: number] {
    return this.output && this.editor.playback.getIsPlaying() ? this.output.getLevels() : [0, 0];
  }

  /** The time of the timeline that is heard now; null while there is no sound to go by. */
  getHeardSeconds(): number | null {
    return this.run?.getHeardSeconds() ?? null;
  }

  /** The sound will soon have a gap, unless the page's thread gets time to decode it. */
  isRunningLow(): boolean {
    return this.run?.isRunningLow() ?? false;
  }

  dispose(): void {
    this.stopPlayback();
    this.stopFollowing();
    this.sources.keepOnly([]);
    void this.output?.context.close();
    this.output = null;
  }

  private followPlayback(): void {
    const { playback } = this.editor;
    if (this.output) this.output.masterGain.gain.value = playback.getVolume();
    const hasToggled = playback.getIsPlaying() !== this.wasPlaying;
    const hasScrubEnded = this.wasScrubbing && !playback.getIsScrubbing();
    this.wasPlaying = playback.getIsPlaying();
    this.wasScrubbing = playback.getIsScrubbing();
    if (hasToggled || hasScrubEnded) this.restart();
  }

  /** Most edits leave the sound alone, and a restart can be heard. */
  private followEdit(): void {
    const { listed } = this;
    if (this.listClips() === listed?.clips) return;
    if (!this.run) {
      if (!this.wasPlaying) this.sources.keepOnly(this.listClips());
    } else if (soundSignature(this.listClips()) !== this.signature) {
      this.restart();
    }
  }

  private listClips(): PlaybackClip[] {
    const [tracks, mediaAssets] = [this.editor.timeline.getTracks(), this.editor.media.getAssets()];
    if (!this.listed || this.listed.tracks !== tracks || this.listed.mediaAssets !== mediaAssets)
      this.listed = { tracks, mediaAssets, clips: tracks ? buildPlaybackClips({ tracks, mediaAssets }) : [] };
    return this.listed.clips;
  }

  private restart(): void {
    this.stopPlayback();
    const { playback } = this.editor;
    if (!playback.getIsPlaying() || playback.getIsScrubbing() || typeof AudioContext === 'undefined') return;
    this.startPlayback().catch(error => editorLog.warn('Failed to start audio playback:', error));
  }

  private async startPlayback(): Promise<void> {
    const { playback } = this.editor;
    const sessionId = this.playbackSessionId;
    this.output ??= new SoundOutput();
    const { output } = this;
    output.masterGain.gain.value = playback.getVolume();
    await output.context.resume();
    if (sessionId !== this.playbackSessionId) return;
    // Read only now: the sound would lag by the wait for as long as it plays.
    const startSeconds = mediaTimeToSeconds({ time: playback.getClockTime() });
    const clips = this.listClips();
    this.signature = soundSignature(clips);
    this.run = new SoundRun(output, this.sources, clips, startSeconds);
  }

  private stopPlayback(): void {
    this.playbackSessionId++;
    this.run?.stop();
    this.run = null;
  }
}
