import { errorMessage } from '@/common/errors';
import { localUrlToBlob } from '@/common/localUrl';
import { checkCancelled, isReverseError, PromptReverseError } from '../../asking/reverseError';
import { addText } from '../../model/values';
import type { Analysis, AudioRecord, AudioReview, VoiceSegment } from '../../records';
import { applyAudioReview } from '../../writing/sound/applyAudioReview';
import { type StoppingError, stopsAllQuestions } from '../checks/stopping';
import type { FilmRun } from '../filmRun';
import { applyBgmToStoryboards } from './applyBgm';
import { type BgmResult, bgmRecord, detectBgm, unknownBgm, withoutBgm } from './detectBgm';
import { failedReview, reviewAudio } from './reviewAudio';
import { type FilmSound, transcribeForReverse } from './transcribeForReverse';

/** The largest sound that the models take. A plain WAV reaches this after 2 minutes and 43 seconds. */
const maxBytes = 5 * 1024 * 1024;

export interface HeardSound {
  audio: AudioRecord;
  /** The segments for the user to read. If the review has failed, they are unconfirmed. */
  segments: VoiceSegment[];
  transcriptionModel: string | null;
  /** An error that ends the run, but only after its analysis has been saved. */
  deferred?: StoppingError;
}

const silentReview: AudioReview = {
  status: 'verified',
  segments: [],
  speech_status: 'absent',
  sound_events: [],
  audio_style: '原素材无音轨',
  warnings: [],
};

const failed = (message: string) => new PromptReverseError('AUDIO_REVIEW_FAILED', message);

/**
 * Analyses the speech, song and sounds of a film, and writes them into its shots. After a failure, the shots have no
 * speech, and the analysis gets a warning.
 */
export async function runAudioStage(
  run: FilmRun,
  analysis: Analysis,
  { skipWarning }: { skipWarning?: string } = {},
): Promise<HeardSound> {
  const { cfg, options, media, probe, signal, tools, log } = run;
  const { videoPrompts: texts } = cfg;
  const wantsBgm = options.bgmEnabled === true;
  const audio: AudioRecord = { has_audio: probe.hasAudio, bgm_enabled: wantsBgm, segments: [] };
  const heard: HeardSound = { audio, segments: [], transcriptionModel: null };
  const warn = (text: string) => addText(analysis, 'warnings', text);

  function apply(review: AudioReview, bgm?: BgmResult): void {
    audio.review = review;
    applyAudioReview(analysis, audio, { bgmOff: texts.bgmOff });
    if (!bgm) return;
    applyBgmToStoryboards(analysis, bgm, texts.bgmMixingGuidance);
    audio.bgm = bgmRecord(bgm);
  }

  function endSilent(): HeardSound {
    analysis.has_audio = false;
    audio.has_audio = false;
    apply(silentReview, wantsBgm ? withoutBgm({ music_status: 'absent' }) : undefined);
    return heard;
  }

  /** Ends the stage after a failure. `review` has the results up to then. */
  function endDegraded(warning: string, review = failedReview([warning])): HeardSound {
    warn(warning);
    if (wantsBgm) warn('音频未完成分析，BGM 未确认，提示词不自动补配乐。');
    audio.segments = [];
    apply(review, wantsBgm ? unknownBgm() : undefined);
    return heard;
  }

  async function findBgm(sound: FilmSound, segments: VoiceSegment[]): Promise<BgmResult> {
    run.progress({
      stage: 'audio',
      label: '正在分析 BGM',
      detail: '人声核查已完成，正在听配乐的风格、节奏与进出时间。',
    });
    try {
      const { bgm, error } = await detectBgm(run, sound, segments);
      if (error) warn(`BGM 分析未完成：${error}`);
      return bgm;
    } catch (error) {
      if (isReverseError(error, 'TASK_CANCELLED')) throw error;
      if (stopsAllQuestions(error)) heard.deferred = error;
      warn(`BGM 分析未完成：${errorMessage(error)}`);
      return unknownBgm();
    }
  }

  if (probe.hasAudio === false) return endSilent();
  if (skipWarning) return endDegraded(skipWarning);
  if (!tools.supportsAudioInput(cfg.models.audio)) return endDegraded(texts.audioModelUnsupportedWarning);
  checkCancelled(signal);
  run.progress({
    stage: 'audio',
    label: '正在识别语音',
    detail: '画面分析已完成，正在提取音轨并识别对白、旁白。',
  });

  let review: AudioReview | undefined;
  try {
    const track = await media.extractAudio({ maxBytes });
    if (!track) return probe.hasAudio === null ? endDegraded(texts.audioChainPendingWarning) : endSilent();
    analysis.has_audio ??= true;
    audio.has_audio = true;
    if (!track.dataUrl || track.bytes > maxBytes) throw failed('音频超过 5MB，跳过语音识别与人声核查。');
    checkCancelled(signal);
    const sound = { dataUrl: track.dataUrl, file: await localUrlToBlob(track.dataUrl) };

    const transcription = await transcribeForReverse(run, sound);
    heard.transcriptionModel = transcription.model;
    heard.segments = transcription.segments;
    transcription.warnings.forEach(warn);
    checkCancelled(signal);
    run.progress({
      stage: 'audio',
      label: '正在核查人声与音效',
      detail: '核对说话与演唱、遗漏语句、音色、环境声及音效。',
    });
    const candidates = transcription.segments.map(segment => ({ ...segment, source_role: 'unknown' }));
    review = await reviewAudio(run, sound, candidates);
    if (review.status !== 'verified') {
      const text = '音频核查未完成，保留上一次已保存的语音供查看，不自动用于新生成。';
      throw failed(text + review.warnings.join('；'));
    }
    checkCancelled(signal);
    const { segments } = review;
    const bgm = wantsBgm ? await findBgm(sound, segments) : undefined;
    checkCancelled(signal);
    heard.segments = segments;
    audio.segments = segments;
    apply(review, bgm);
    const by = `${transcription.model ?? 'none'} / ${review.model}`;
    log('audio', `verified ${segments.length} segments via ${by}${bgm ? ` bgm=${bgm.branch}` : ''}`);
    return heard;
  } catch (error) {
    checkCancelled(signal);
    if (isReverseError(error, 'TASK_CANCELLED')) throw error;
    if (stopsAllQuestions(error)) heard.deferred = error;
    const message = errorMessage(error);
    log('audio', `degraded: ${message}`);
    return endDegraded(message, review);
  }
}
