import { errorMessage } from '@/common/errors';
import { isReverseError } from '../../asking/reverseError';
import { measureWavSignal, type SignalProfile } from '../../media/wavSignal';
import { recordsIn, textOf } from '../../model/values';
import type { Fields, VoiceSegment } from '../../records';
import { stopsAllQuestions } from '../checks/stopping';
import { askModel, askOnce, type FilmRun } from '../filmRun';
import { musicPromptText } from './musicText';
import type { FilmSound } from './transcribeForReverse';

export interface BgmResult {
  branch: 'generated_prompt' | 'no_bgm' | 'bgm_uncertain';
  payload: Fields;
}

type MusicStatus = SignalProfile['music_status'];
type HeardProfile = Partial<SignalProfile> & { music_status: MusicStatus; signal_music_status?: MusicStatus };

const silenceTexts: Record<MusicStatus, string> = {
  absent: '无 BGM。',
  present: '检测到音乐信号，但曲风、乐器、旋律和速度尚未核实；不得根据画面补写或替换配乐。',
  uncertain: '未能确认是否存在 BGM；不自动补配乐。',
};

/** The result when prompts may not describe music: there is none, or its style is unknown. */
export function withoutBgm(profile: HeardProfile): BgmResult {
  const { music_status: status } = profile;
  const text = silenceTexts[status];
  return {
    branch: status === 'absent' ? 'no_bgm' : 'bgm_uncertain',
    payload: {
      has_audio: status === 'absent' ? false : null,
      music_status: status,
      audio_signal_profile: profile,
      evidence_source: 'signal_only',
      style_verified: false,
      track_result: { status: 'not_confirmed' },
      music_prompt: {
        style: '',
        mood: '',
        tempo_or_speed: '',
        main_timbre_or_instruments: [],
        obvious_change_points: [],
        cn_generation_prompt: text,
      },
      message: text,
    },
  };
}

/** Adds descriptions of the speakers' voices to the segments. */
function describeSpeakers(segments: readonly VoiceSegment[], profiles: unknown): void {
  for (const profile of recordsIn(profiles)) {
    const [speaker, timbre, gender] = [profile.speaker, profile.timbre, profile.voice_gender].map(textOf);
    if (!speaker || !timbre) continue;
    const listed = Array.isArray(profile.segment_indices) ? profile.segment_indices : [];
    for (const [at, segment] of segments.entries()) {
      if (segment.speaker ? segment.speaker !== speaker : !listed.includes(at + 1)) continue;
      segment.speaker = speaker;
      if (!segment.tone.includes(timbre)) {
        segment.tone = `音色：${timbre}${segment.tone && `；逐句表现：${segment.tone}`}`;
      }
      if (gender) segment.voice_gender = gender;
    }
  }
}

function verdictOf(answer: Fields): MusicStatus {
  const { music_status: status } = answer;
  if (status === 'present' || status === 'absent' || status === 'uncertain') return status;
  if (answer.has_audio === false) return 'absent';
  return musicPromptText(answer, '') ? 'present' : 'uncertain';
}

/** Finds out whether a film has music, and its style. A film without an audible sound costs no request. */
export async function detectBgm(
  run: FilmRun,
  { file, dataUrl }: FilmSound,
  segments: readonly VoiceSegment[],
): Promise<{ bgm: BgmResult; error: string | null }> {
  const { cfg } = run;
  const { videoPrompts: texts, tuning, ruleLibrary } = cfg;
  const measured = measureWavSignal(new Uint8Array(await file.arrayBuffer()), segments);
  const profile = { ...measured, speech_segment_count: segments.length };
  if (!profile.has_audible_signal) {
    return { bgm: withoutBgm({ ...profile, music_status: 'absent' }), error: null };
  }

  const soundRules = ruleLibrary.entries
    .filter(({ enabled, category }) => enabled && category === 'audio')
    .flatMap(({ rules }) => rules);
  const question = {
    audio_signal_profile: profile,
    speech_segments: segments.map(({ speaker, start_ms, end_ms }, at) => ({
      index: at + 1,
      speaker,
      start_ms,
      end_ms,
    })),
  };
  let answer: Fields = {};
  let error: string | null = null;
  try {
    const { json } = await askOnce(run, 'music', () =>
      askModel(run, {
        model: cfg.models.audio,
        system: [texts.audioReviewSystem, ...soundRules].join('\n'),
        user: texts.bgmRecognitionUser + JSON.stringify(question),
        audio: dataUrl,
        temperature: 0.2,
        timeoutMs: tuning.timeoutMs.aux,
      }),
    );
    answer = json;
  } catch (failure) {
    if (isReverseError(failure, 'TASK_CANCELLED') || stopsAllQuestions(failure)) throw failure;
    error = errorMessage(failure);
  }
  describeSpeakers(segments, answer.speaker_profiles);
  const verdict = verdictOf(answer);
  if (verdict === 'present' && musicPromptText(answer, '')) {
    const payload = {
      ...answer,
      music_status: verdict,
      has_audio: true,
      evidence_source: 'audio_model',
      style_verified: true,
      audio_signal_profile: { ...profile, music_status: verdict },
    };
    return { bgm: { branch: 'generated_prompt', payload }, error };
  }
  const judged = { ...profile, music_status: verdict, signal_music_status: profile.music_status };
  return { bgm: withoutBgm(judged), error };
}

/** The result in the form of the sound's record. */
export const bgmRecord = ({ branch, payload }: BgmResult): Fields => ({
  branch,
  song_name: '',
  artist: '',
  source: '',
  ...payload,
});

/** The result when the music was never analysed. */
export const unknownBgm = (): BgmResult => withoutBgm({ music_status: 'uncertain' });
