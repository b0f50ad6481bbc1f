/** Measurements of a film's sound, made without a model. The models get this record as it is. */
export interface SignalProfile {
  has_audible_signal: boolean;
  sustained_signal: boolean;
  music_status: 'present' | 'absent' | 'uncertain';
  /** From 0 to 1, as all shares here. */
  music_confidence: number;
  duration_ms: number;
  active_ratio: number;
  non_speech_active_ratio: number;
  longest_non_speech_active_ms: number;
  speech_coverage_ratio: number;
  rms_dbfs: number;
  peak_dbfs: number;
  energy: '高' | '中' | '低' | '静音' | '无法测量';
  tempo_bpm: number | null;
  tempo_confidence: number;
}

interface Wav {
  samples: Int16Array;
  rate: number;
  channels: number;
}

const quietest = -96;
const blocksPerSecond = 10;
const speechMarginMs = 200;

const toThousandths = (value: number) => Math.round(value * 1000) / 1000;
const toTenths = (value: number) => Math.round(value * 10) / 10;
const dbfs = (level: number) => Math.max(quietest, 20 * Math.log10(level / 32768));
const share = (part: number, whole: number) => (whole > 0 ? part / whole : 0);

const rmsOf = (samples: Int16Array) =>
  Math.sqrt(samples.reduce((sum, sample) => sum + sample * sample, 0) / Math.max(1, samples.length));

/** Reads a WAV file; nothing if it has no 16-bit samples. */
function parseWav(bytes: Uint8Array): Wav | undefined {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  const nameAt = (at: number) => String.fromCharCode(...bytes.subarray(at, at + 4));
  if (bytes.length < 12 || nameAt(0) !== 'RIFF' || nameAt(8) !== 'WAVE') return undefined;
  let format: { channels: number; rate: number; width: number } | undefined;
  for (let at = 12; at + 8 <= bytes.length; ) {
    const name = nameAt(at);
    const size = view.getUint32(at + 4, true);
    const body = at + 8;
    if (name === 'fmt ') {
      if (size < 16 || body + 16 > bytes.length || view.getUint16(body, true) !== 1) return undefined;
      const width = Math.floor((view.getUint16(body + 14, true) + 7) / 8);
      format = { channels: view.getUint16(body + 2, true), rate: view.getUint32(body + 4, true), width };
    }
    if (name === 'data') {
      if (format?.width !== 2 || !format.channels || !format.rate) return undefined;
      const { channels, rate } = format;
      const frames = Math.floor(Math.min(size, bytes.length - body) / (2 * channels));
      const samples = Int16Array.from({ length: frames * channels }, (_, index) =>
        view.getInt16(body + index * 2, true),
      );
      return { samples, rate, channels };
    }
    at = body + size + (size % 2);
  }
  return undefined;
}

/** Mixes all channels into one. */
function toMono({ samples, channels }: Wav): Int16Array {
  if (channels === 1) return samples;
  return Int16Array.from({ length: samples.length / channels }, (_, frame) => {
    const one = samples.subarray(frame * channels, (frame + 1) * channels);
    return Math.round(one.reduce((sum, sample) => sum + sample, 0) / channels);
  });
}

function longestRun(flags: readonly boolean[]): number {
  let [longest, current] = [0, 0];
  for (const flag of flags) {
    current = flag ? current + 1 : 0;
    longest = Math.max(longest, current);
  }
  return longest;
}

/** Finds the tempo from the loudness of each tenth of a second. */
function findTempo(levels: readonly number[]): Pick<SignalProfile, 'tempo_bpm' | 'tempo_confidence'> {
  const mean = levels.reduce((sum, level) => sum + level, 0) / levels.length;
  const centred = levels.map(level => level - mean);
  const energy = centred.reduce((sum, level) => sum + level * level, 0);
  let best = { lag: 0, match: 0 };
  for (let lag = 3; energy > 0 && lag <= Math.min(10, Math.floor(levels.length / 2)); lag++) {
    const match = centred.reduce((sum, level, at) => sum + level * (centred[at + lag] ?? 0), 0) / energy;
    if (match > best.match) best = { lag, match };
  }
  return best.match >= 0.2
    ? {
        tempo_bpm: Math.round((60 * blocksPerSecond) / best.lag),
        tempo_confidence: toThousandths(best.match),
      }
    : { tempo_bpm: null, tempo_confidence: 0 };
}

interface MusicSigns {
  isAudible: boolean;
  isSustained: boolean;
  hasSpeech: boolean;
  durationMs: number;
  activeShare: number;
  /** The share of loud parts outside of speech. */
  loudShare: number;
  longestLoudMs: number;
  nonSpeechBlocks: number;
}

function judgeMusic(signs: MusicSigns): [status: SignalProfile['music_status'], confidence: number] {
  const { isAudible, isSustained, hasSpeech, durationMs, activeShare, loudShare, longestLoudMs } = signs;
  const longEnough = Math.min(1500, Math.max(600, Math.round(0.2 * durationMs)));
  if (!isAudible) return ['absent', 1];
  if (signs.nonSpeechBlocks < 5) return ['uncertain', 0.2];
  if (loudShare >= 0.55 && longestLoudMs >= longEnough) {
    const steadiness = Math.min(longestLoudMs / Math.max(durationMs, 1), 0.5);
    return ['present', Math.min(0.98, 0.45 + 0.35 * loudShare + steadiness)];
  }
  if (hasSpeech && (loudShare < 0.3 || longestLoudMs < 1000))
    return ['absent', Math.max(0.65, 1 - loudShare)];
  if (!hasSpeech && isSustained) return ['present', Math.max(0.55, activeShare)];
  return loudShare < 0.18 ? ['absent', Math.max(0.6, 1 - loudShare)] : ['uncertain', 0.4];
}

const silence = (energy: '静音' | '无法测量'): SignalProfile => ({
  has_audible_signal: false,
  sustained_signal: false,
  music_status: 'absent',
  music_confidence: 1,
  duration_ms: 0,
  active_ratio: 0,
  non_speech_active_ratio: 0,
  longest_non_speech_active_ms: 0,
  speech_coverage_ratio: 0,
  rms_dbfs: quietest,
  peak_dbfs: quietest,
  energy,
  tempo_bpm: null,
  tempo_confidence: 0,
});

/** Measures a WAV file: how loud it is, and whether music may play where nobody speaks. */
export function measureWavSignal(
  bytes: Uint8Array,
  speech: readonly { start_ms?: unknown; end_ms?: unknown }[],
): SignalProfile {
  const wav = parseWav(bytes);
  if (!wav || wav.samples.length === 0) return silence('无法测量');
  const samples = toMono(wav);

  const blockLength = Math.max(1, Math.floor(wav.rate / blocksPerSecond));
  const blockMs = (blockLength / wav.rate) * 1000;
  const spoken = speech.flatMap(({ start_ms, end_ms }) => {
    if (typeof start_ms !== 'number' || typeof end_ms !== 'number') return [];
    const from = Math.max(0, start_ms - speechMarginMs);
    return [{ from, to: Math.max(from, end_ms + speechMarginMs) }];
  });
  const blocks = Array.from({ length: Math.ceil(samples.length / blockLength) }, (_, index) => {
    const [start, end] = [Math.round(index * blockMs), Math.round((index + 1) * blockMs)];
    return {
      level: rmsOf(samples.subarray(index * blockLength, (index + 1) * blockLength)),
      isSpeech: spoken.some(({ from, to }) => start < to && end > from),
    };
  });

  const rms = rmsOf(samples);
  const level = dbfs(rms);
  const peak = samples.reduce((most, sample) => Math.max(most, Math.abs(sample)), 1);
  const isActive = Math.max(100, 0.08 * rms);
  const activeShare = share(blocks.filter(block => block.level >= isActive).length, blocks.length);
  const nonSpeech = blocks.filter(({ isSpeech }) => !isSpeech);
  const loud = nonSpeech.map(block => dbfs(block.level) >= -42);
  const signs: MusicSigns = {
    isAudible: level > -48 && activeShare >= 0.08,
    isSustained: level > -40 && activeShare >= 0.35,
    hasSpeech: spoken.length > 0,
    durationMs: Math.round((samples.length / wav.rate) * 1000),
    activeShare,
    loudShare: share(loud.filter(Boolean).length, loud.length),
    longestLoudMs: Math.round(longestRun(loud) * blockMs),
    nonSpeechBlocks: nonSpeech.length,
  };
  const [status, confidence] = judgeMusic(signs);
  const canHaveTempo = status === 'present' && nonSpeech.length >= 30;
  return {
    has_audible_signal: signs.isAudible,
    sustained_signal: signs.isSustained,
    music_status: status,
    music_confidence: toThousandths(confidence),
    duration_ms: signs.durationMs,
    active_ratio: toThousandths(activeShare),
    non_speech_active_ratio: toThousandths(signs.loudShare),
    longest_non_speech_active_ms: signs.longestLoudMs,
    speech_coverage_ratio: toThousandths(share(blocks.length - nonSpeech.length, blocks.length)),
    rms_dbfs: toTenths(level),
    peak_dbfs: toTenths(dbfs(peak)),
    energy: level >= -18 ? '高' : level >= -30 ? '中' : '低',
    ...(canHaveTempo
      ? findTempo(nonSpeech.map(block => block.level))
      : { tempo_bpm: null, tempo_confidence: 0 }),
  };
}
