import { editorLog } from '../../log';
import { type MediaTime, TICKS_PER_SECOND } from '../../model/time';
import { type ClipSound, openClipSound } from './clipSound';
import { blockPeaks, createLimiter } from './limiter';
import { SoundSources } from './SoundSources';
import { type Stereo, silence } from './samples';
import { buildPlaybackClips, type PlaybackClip, type SoundingTimeline } from './soundClips';

export const MIX_SAMPLE_RATE = 48_000;
export const MIX_MAX_PEAK = 0.98;

export interface MixRequest extends SoundingTimeline {
  duration: MediaTime;
  sampleRate?: number;
  /** Called after each second of the search for the peaks. An error that it throws ends the work. */
  checkpoint?: (progress: number) => void;
  /** Hears, perhaps more than once, of a clip that stays silent because its sound can't be decoded. */
  onFailedClip?: (clip: PlaybackClip) => void;
}

/** All that a timeline sounds like. An hour of it would take 1.4 GB, so it is mixed while it is read. */
export interface TimelineMix {
  sampleRate: number;
  /** In frames. */
  length: number;
  /** The mix from start to end, a second at a time, never above `MIX_MAX_PEAK`. */
  windows(): AsyncGenerator<Stereo, void>;
}

/** Listens through the timeline once, for its peaks. Null when nothing on it sounds. */
export async function mixTimelineAudio({
  duration,
  sampleRate = MIX_SAMPLE_RATE,
  checkpoint,
  onFailedClip,
  ...timeline
}: MixRequest): Promise<TimelineMix | null> {
  const clips = buildPlaybackClips(timeline);
  if (clips.length === 0) return null;
  const length = Math.ceil((duration * sampleRate) / TICKS_PER_SECOND);
  let isHeard = false;
  const pass = () =>
    mixWindows({
      clips,
      length,
      sampleRate,
      onHeard() {
        isHeard = true;
      },
      onFailure(clip, error) {
        editorLog.warn('Failed to decode audio:', error);
        onFailedClip?.(clip);
      },
    });

  const peaks: number[] = [];
  let frames = 0;
  for await (const sound of pass()) {
    for (const peak of blockPeaks(sound, sampleRate)) peaks.push(peak);
    frames += sound[0].length;
    checkpoint?.(frames / length);
  }
  if (!isHeard) return null;

  // A hair below, since the product is rounded to a 32-bit float.
  const limit = createLimiter(peaks, MIX_MAX_PEAK * (1 - 1e-6), sampleRate);
  return {
    sampleRate,
    length,
    async *windows() {
      let firstFrame = 0;
      for await (const sound of pass()) {
        yield limit(sound, firstFrame);
        firstFrame += sound[0].length;
      }
    },
  };
}

interface Voice {
  clip: PlaybackClip;
  /** Frames of the mix. */
  first: number;
  end: number;
  /** Absent until the clip begins; null when it has nothing to give. */
  sound?: ClipSound | null;
}

async function* mixWindows({
  clips,
  length,
  sampleRate,
  onHeard,
  onFailure,
}: {
  clips: readonly PlaybackClip[];
  length: number;
  sampleRate: number;
  onHeard(): void;
  onFailure(clip: PlaybackClip, error: unknown): void;
}): AsyncGenerator<Stereo, void> {
  const sources = new SoundSources();
  // A clip's start and end are rounded alike, so clips that touch neither share a frame nor leave one out.
  const frameAt = (time: MediaTime) => Math.round((time * sampleRate) / TICKS_PER_SECOND);
  let voices = clips.map((clip): Voice => {
    const { startTime, duration } = clip.timelineElement;
    return { clip, first: frameAt(startTime), end: frameAt(startTime + duration) };
  });

  async function addVoice(voice: Voice, mix: Stereo, start: number): Promise<void> {
    const from = Math.max(start, voice.first);
    const to = Math.min(start + mix[0].length, voice.end);
    try {
      if (voice.sound === undefined) {
        const source = await sources.open(voice.clip);
        voice.sound = source && openClipSound({ clip: voice.clip, source, localTime: 0, sampleRate });
      }
      if (!voice.sound) return;
      const [left, right] = await voice.sound.read(to - from);
      addInto(mix[0], left, from - start);
      addInto(mix[1], right, from - start);
      onHeard();
    } catch (error) {
      voice.sound?.close();
      voice.sound = null;
      onFailure(voice.clip, error);
    }
  }

  try {
    for (let start = 0; start < length; start += sampleRate) {
      const end = Math.min(length, start + sampleRate);
      const mix = silence(end - start);
      const sounding = voices.filter(voice => voice.first < end);
      for (const voice of sounding) {
        await addVoice(voice, mix, start);
        if (voice.end <= end) voice.sound?.close();
      }
      voices = voices.filter(voice => voice.end > end);
      sources.keepOnly(sounding.map(voice => voice.clip));
      yield mix;
    }
  } finally {
    for (const voice of voices) voice.sound?.close();
    sources.keepOnly([]);
  }
}

function addInto(sum: Float32Array, samples: Float32Array, offset: number): void {
  for (let index = 0; index < samples.length; index++) {
    sum[offset + index] = (sum[offset + index] ?? 0) + (samples[index] ?? 0);
  }
}
