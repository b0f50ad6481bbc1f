import { errorCode, errorMessage } from '@/common/errors';
import type { PartsRequest } from '@/models/transcription/transcribeInParts';
import { emptyTranscriptCode } from '@/models/transcription/transcript';
import { orderAnswer } from '../../asking/orderAnswer';
import { cancelledText, checkCancelled, isReverseError } from '../../asking/reverseError';
import { recordsIn, textOf } from '../../model/values';
import type { VoiceSegment } from '../../records';
import { stopsAllQuestions } from '../checks/stopping';
import { askModel, askOnce, type FilmRun } from '../filmRun';
import { isKnownType, normalizeVoiceSegments } from './voiceSegments';

export interface FilmSound {
  /** The sound as a WAV data URL. */
  dataUrl: string;
  file: Blob;
}

export interface Transcription {
  segments: VoiceSegment[];
  /** The model that transcribed the sound; null when none could. */
  model: string | null;
  warnings: string[];
}

/** The sentences from speech recognition, which tell neither the speaker nor his tone. */
async function recognise(
  { cfg, tools }: FilmRun,
  { file }: FilmSound,
  payment: Pick<PartsRequest, 'apiKey' | 'baseUrl' | 'order' | 'signal'>,
): Promise<VoiceSegment[]> {
  const { segments } = await tools
    .transcribe({
      ...payment,
      audio: file,
      name: 'prompt-reverse',
      model: cfg.models.asr,
      language: cfg.tuning.asrLanguage,
    })
    .catch(error => {
      if (errorCode(error) === emptyTranscriptCode) return { segments: [] };
      throw error;
    });
  return segments
    .map(({ text, start, end }) => {
      const startMs = Math.max(0, Math.trunc(start * 1000));
      return {
        type: 'dialogue',
        source_role: 'foreground',
        text: text.trim(),
        start_ms: startMs,
        end_ms: Math.max(startMs, Math.trunc(end * 1000)),
        speaker: '',
        voice_gender: '',
        tone: '',
        speech_rate: '',
      };
    })
    .filter(({ text }) => text);
}

/** Transcribes a film: by speech recognition, or by the listening model if that heard nothing. */
export async function transcribeForReverse(run: FilmRun, sound: FilmSound): Promise<Transcription> {
  const { cfg, probe, signal } = run;
  const { models, tuning, videoPrompts } = cfg;
  const warnings: string[] = [];
  const limit = AbortSignal.timeout(tuning.timeoutMs.asr);
  try {
    const heard = await askOnce(run, 'transcription', () =>
      orderAnswer(run.orders, `speech ${models.asr}`, signal, async ({ apiKey, baseUrl, order }) => ({
        json: { segments: await recognise(run, sound, { apiKey, baseUrl, order, signal: limit }) },
        raw: '',
      })),
    );
    const segments = recordsIn(heard.json.segments) as unknown as VoiceSegment[];
    if (segments.length > 0) return { segments, model: models.asr, warnings };
    warnings.push('语音转写①未识别到语句');
  } catch (error) {
    checkCancelled(signal, cancelledText);
    const seconds = Math.round(tuning.timeoutMs.asr / 1000);
    warnings.push(limit.aborted ? `语音转写①超时（${seconds} 秒）` : `语音转写①失败：${errorMessage(error)}`);
  }
  try {
    const { json } = await askOnce(run, 'transcription by ear', () =>
      askModel(run, {
        model: models.audio,
        system: videoPrompts.transcribeSystem,
        user: videoPrompts.transcribeUser,
        audio: sound.dataUrl,
        temperature: tuning.temperature.aux,
        timeoutMs: tuning.timeoutMs.asr,
      }),
    );
    const given = recordsIn(json.segments).map(segment => ({
      ...segment,
      type: isKnownType(segment.type) ? textOf(segment.type) : 'dialogue',
    }));
    return { segments: normalizeVoiceSegments(given, probe.durationMs), model: models.audio, warnings };
  } catch (error) {
    checkCancelled(signal, cancelledText);
    if (isReverseError(error, 'TASK_CANCELLED') || stopsAllQuestions(error)) throw error;
    return { segments: [], model: null, warnings: [...warnings, `语音转写②失败：${errorMessage(error)}`] };
  }
}
