import { wait } from '@/common/async';
import { editorLog } from '../../log';
import { openClipSound } from './clipSound';
import type { SoundOutput } from './SoundOutput';
import type { SoundSources } from './SoundSources';
import { type Stereo, toAudioBuffer } from './samples';
import type { PlaybackClip } from './soundClips';
import type { SoundSource } from './soundSource';

const LOOKAHEAD_SECONDS = 2;
const SCHEDULE_INTERVAL_MS = 500;
const PIECE_SECONDS = 0.2;
const QUEUED_SECONDS = 1;
const RUNNING_LOW_SECONDS = 0.5;
const MAX_LATE_PIECES = 5;
const MAX_COMPENSATION_SECONDS = 0.25;

/**
 * The timeline's sound from one start to the next stop. Each clip is decoded in short pieces, a second ahead of the
 * speakers. Places are counted in frames of the output, so the pieces join without a click.
 */
export class SoundRun {
  private isStopped = false;
  private readonly begun = new Set<PlaybackClip>();
  /** For each clip that is being decoded, the frame of the timeline up to which that has got. */
  private readonly decodedUntil = new Map<PlaybackClip, number>();
  private readonly queuedSources = new Set<AudioBufferSourceNode>();
  private readonly sampleRate: number;
  private readonly scheduleTimer: ReturnType<typeof setInterval>;
  /** The output's frame at which the timeline's time is zero. */
  private readonly origin: number;
  /** How far the sound is put off for a machine that can't keep up. */
  private compensation = 0;

  constructor(
    private readonly output: SoundOutput,
    private readonly sources: SoundSources,
    private readonly clips: readonly PlaybackClip[],
    startSeconds: number,
  ) {
    this.sampleRate = output.context.sampleRate;
    this.origin = this.toFrames(output.context.currentTime - startSeconds);
    this.scheduleTimer = setInterval(() => this.scheduleUpcomingClips(), SCHEDULE_INTERVAL_MS);
    this.scheduleUpcomingClips();
  }

  stop(): void {
    this.isStopped = true;
    clearInterval(this.scheduleTimer);
    for (const node of this.queuedSources) {
      node.stop();
      node.disconnect();
    }
    this.queuedSources.clear();
  }

  /** Null while the speakers stand still, as they do when their device has gone. */
  getHeardSeconds(): number | null {
    return this.output.isRunning() ? this.now() / this.sampleRate - this.output.context.outputLatency : null;
  }

  isRunningLow(): boolean {
    return Math.min(...this.decodedUntil.values()) - this.now() < this.toFrames(RUNNING_LOW_SECONDS);
  }

  private toFrames(seconds: number): number {
    return Math.round(seconds * this.sampleRate);
  }

  /** The frame of the timeline that is being played. */
  private now(): number {
    return this.toFrames(this.output.context.currentTime) - this.origin - this.compensation;
  }

  private scheduleUpcomingClips(): void {
    const now = this.now() / this.sampleRate;
    const upcoming = this.clips.filter(
      ({ startTime, duration }) => startTime + duration > now && startTime <= now + LOOKAHEAD_SECONDS,
    );
    this.sources.keepOnly(upcoming);
    for (const clip of upcoming.filter(clip => !this.begun.has(clip))) {
      this.begun.add(clip);
      // A sound that has yet to be fetched waits for the network, which nothing here can hurry.
      if (typeof clip.origin !== 'string') this.decodedUntil.set(clip, this.toFrames(clip.startTime));
      this.playClip(clip)
        .catch(error => {
          if (!this.isStopped) editorLog.warn('Failed to decode clip audio:', error);
        })
        .finally(() => this.decodedUntil.delete(clip));
    }
  }

  private async playClip(clip: PlaybackClip): Promise<void> {
    const source = await this.sources.open(clip).catch(error => {
      editorLog.warn('Failed to initialize audio sink:', error);
      return null;
    });
    while (source && !this.isStopped && (await this.stream(clip, source)) === 'late');
  }

  private async stream(clip: PlaybackClip, source: SoundSource): Promise<'ended' | 'late'> {
    const first = this.toFrames(clip.startTime);
    const end = this.toFrames(clip.startTime + clip.duration);
    let frame = Math.max(first, this.now());
    let latePieces = 0;
    const { sampleRate } = this;
    const sound = openClipSound({ clip, source, sampleRate, localTime: (frame - first) / sampleRate });
    try {
      while (frame < end && !this.isStopped) {
        this.decodedUntil.set(clip, frame);
        if (frame - this.now() >= this.toFrames(QUEUED_SECONDS)) {
          await wait(100);
          continue;
        }
        const frames = Math.min(end - frame, this.toFrames(PIECE_SECONDS));
        const piece = await sound.read(frames);
        if (this.isStopped) break;
        const late = Math.max(0, this.now() - frame);
        latePieces = late < frames ? 0 : latePieces + 1;
        if (latePieces === 0) this.queue(piece, frame + late, late);
        if (latePieces === MAX_LATE_PIECES) {
          const wanted = Math.min(MAX_COMPENSATION_SECONDS, late / sampleRate + 0.01);
          this.compensation = Math.max(this.compensation, this.toFrames(wanted));
          return 'late';
        }
        frame += frames;
      }
      return 'ended';
    } finally {
      sound.close();
    }
  }

  private queue(piece: Stereo, frame: number, skippedFrames: number): void {
    const { context, masterGain } = this.output;
    const node = new AudioBufferSourceNode(context, { buffer: toAudioBuffer(piece, this.sampleRate) });
    node.connect(masterGain);
    node.onended = () => {
      node.disconnect();
      this.queuedSources.delete(node);
    };
    node.start((this.origin + this.compensation + frame) / this.sampleRate, skippedFrames / this.sampleRate);
    this.queuedSources.add(node);
  }
}
