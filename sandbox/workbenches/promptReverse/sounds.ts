import { type Heard, listenTo } from '../../media/listening';
import type { SpeechWish } from '../../media/speech';
import type { Attachment } from '../../models/textAnswer';
import { readWav } from '../../models/transcriptions';
import { bytesOf } from './colours';
import type { Asked } from './questions';

const toMs = (seconds: number) => Math.round(seconds * 1000);
/** A model that listens tells its times in tenths of a second. */
const heardMs = (seconds: number) => Math.round(seconds * 10) * 100;

/** The sentences in a sound, just as the transcription service hears them. */
function sentencesIn(sound: Attachment, spoken: readonly SpeechWish[]) {
  const { duration, ...heard } = readWav(bytesOf(sound));
  const sentences = listenTo(heard, spoken).map(({ start, end, text }: Heard) => ({
    type: 'dialogue',
    text,
    start_ms: heardMs(start),
    end_ms: Math.min(heardMs(end), toMs(duration)),
    speaker: '人物一',
    voice_gender: '女声',
    tone: '平静',
    speech_rate: '中速',
  }));
  return { sentences, durationMs: toMs(duration) };
}

export const transcribe = (sound: Attachment, spoken: readonly SpeechWish[]) => ({
  segments: sentencesIn(sound, spoken).sentences,
});

/** `told` is the question, which says how long the film is: its sound may be a little longer. */
export function reviewSound(sound: Attachment, spoken: readonly SpeechWish[], told: string) {
  const { sentences, durationMs } = sentencesIn(sound, spoken);
  const end = Math.min(durationMs, Number(/音轨总长 (\d+)ms/.exec(told)?.[1] ?? durationMs));
  return {
    segments: sentences.map(sentence => ({
      ...sentence,
      end_ms: Math.min(sentence.end_ms, end),
      source_role: 'foreground',
      evidence: '人声清晰，与停顿一致',
    })),
    speech_status: sentences.length > 0 ? 'present' : 'absent',
    sound_events: [{ kind: 'environment', start_ms: 0, end_ms: end, description: '轻微的室内环境声' }],
    audio_style: '近距离收音，干净',
    coverage_complete: true,
    uncertainties: [],
  };
}

/** Describes a film's music. The times come from the measured sound, and the kind of music is made up. */
export function describeMusic({ audio_signal_profile: profile }: Asked) {
  const { music_status: status, duration_ms: end } = profile as Asked;
  const isThere = status === 'present';
  const description = '轻快的原声吉他与手鼓';
  return {
    music_status: status,
    music_prompt: {
      style: isThere ? '民谣' : '',
      mood: isThere ? '轻松' : '',
      tempo_or_speed: isThere ? '中速' : '',
      main_timbre_or_instruments: isThere ? ['原声吉他', '手鼓'] : [],
      obvious_change_points: [],
      cn_generation_prompt: isThere ? `风格：民谣，${description}，中速，情绪轻松` : '',
    },
    music_segments: isThere ? [{ start_ms: 0, end_ms: end, music_status: 'present', description }] : [],
    speaker_profiles: [],
  };
}
