import { checkCancelled, isReverseError, PromptReverseError } from '../asking/reverseError';
import type { ExtractedFrame } from '../media/bridge';
import { reusableCheckpoint } from '../model/checkpoint';
import { recordsIn } from '../model/values';
import type { CheckpointKeyframe, KeyframeReference, PromptReverseCheckpoint } from '../records';
import { citationOf } from '../writing/citations';
import { buildSeedancePrompt } from '../writing/seedancePrompt';
import { type AnalysedFilm, analyseFilm } from './analyseFilm';
import { type FilmRun, type RunDeps, toolsOf } from './filmRun';
import { chooseKeyframes } from './planning/chooseKeyframes';
import { planFrames } from './planning/planFrames';
import { parseSceneScores, selectSceneCuts } from './planning/sceneCuts';
import { splitWindows } from './planning/splitWindows';
import type { RunVideo, VideoRun, VideoRunResult } from './runs';

const keptReference = ({ path: _, ...keyframe }: CheckpointKeyframe, at: number): KeyframeReference => ({
  ...keyframe,
  token: citationOf(`参考图${at + 1}`),
  dataUrl: '',
});

const keptKeyframe = (
  { token: _, dataUrl: __, ...keyframe }: KeyframeReference,
  path: string | null | undefined,
): CheckpointKeyframe => ({ ...keyframe, path: path ?? null });

interface Prepared {
  film: AnalysedFilm;
  references: KeyframeReference[];
}

async function makeReferences(
  frames: readonly ExtractedFrame[],
  quality: (index: number) => number,
  { tools, log }: Pick<FilmRun, 'tools' | 'log'>,
): Promise<KeyframeReference[]> {
  const references = await Promise.all(
    chooseKeyframes(frames, quality).map(async (frame, at) => {
      const name = `参考图${at + 1}`;
      return {
        token: citationOf(name),
        name,
        role: '候选参考图',
        source: 'video_keyframe',
        timestamp_ms: frame.tsMs,
        frameIndex: frame.index,
        ...(await tools.referenceImage(frame.dataUrl)),
        qualityScore: Math.round(quality(frame.index) * 100) / 100,
      };
    }),
  );
  log('references', references.map(({ name, timestamp_ms }) => `${name}@${timestamp_ms}`).join(','));
  return references;
}

/** Takes the film apart and analyses it, but for what the checkpoint still knows. */
async function prepare(
  { media, cfg, options, signal, onProgress, onKeyframesReady }: VideoRun,
  kit: Pick<FilmRun, 'checkpoint' | 'saveCheckpoint' | 'log' | 'tools' | 'deps'>,
): Promise<Prepared> {
  const { checkpoint, saveCheckpoint, log, tools } = kit;
  const { keyframes, analysis: kept } = checkpoint;
  const film = kept?.bgmEnabled === (options.bgmEnabled === true) ? structuredClone(kept) : undefined;
  checkCancelled(signal);
  if (film && keyframes.length > 0 && keyframes.every(({ path }) => path)) {
    log('checkpoint', 'analysis + keyframes');
    return { film, references: keyframes.map(keptReference) };
  }

  onProgress({ stage: 'preparing', label: '准备分析', detail: '正在读取素材信息。' });
  const probe = await media.probe();
  const { durationMs, width, height, hasAudio } = probe;
  log('probe', `${durationMs}ms ${width}x${height} audio=${hasAudio}`);
  checkCancelled(signal);

  const label = '正在准备关键帧';
  onProgress({ stage: 'frames', label, detail: '正在检测镜头切换并提取关键帧。' });
  const scores = await media.sceneScoresOutput();
  const cuts = selectSceneCuts(parseSceneScores(scores ?? ''), durationMs, cfg.tuning);
  log('cuts', cuts.join(','));
  const limits = cfg.tuning.frames;
  const frames = await media.extractFrames(planFrames(durationMs, cuts, limits), {
    scaleMax: limits.scaleMax,
    onProgress: (completed, total) =>
      onProgress({
        stage: 'frames',
        label,
        detail: `已完成 ${completed}/${total} 张关键帧提取。`,
        completed,
        total,
      }),
  });
  if (frames.length === 0) throw new PromptReverseError('VIDEO_FRAME_EXTRACT_FAILED', '关键帧提取失败。');
  checkCancelled(signal);

  const qualities = await Promise.all(frames.map(({ dataUrl }) => tools.quality(dataUrl)));
  const quality = (index: number) => qualities[index] ?? 0;
  const references = await makeReferences(frames, quality, kit);
  const paths = await onKeyframesReady(references);
  const windows = splitWindows(durationMs, cuts, limits);
  checkpoint.keyframes = references.map((reference, at) => keptKeyframe(reference, paths[at]));
  checkpoint.windowsTotal = windows.length;
  saveCheckpoint();
  checkCancelled(signal);
  if (film) return { film, references };

  const run: FilmRun = { ...kit, cfg, options, media, probe, signal, progress: onProgress };
  const isSceneDetected = scores !== null;
  return { film: await analyseFilm(run, { frames, cuts, quality, windows, isSceneDetected }), references };
}

async function analyseAndWrite(run: VideoRun, deps: RunDeps): Promise<VideoRunResult> {
  const { cfg, options, signal, onCheckpoint } = run;
  const startedAt = Date.now();
  const stageLog: VideoRunResult['stageLog'] = [];
  const log = (stage: string, detail: string) =>
    void stageLog.push({ stage, atMs: Date.now() - startedAt, detail });
  const checkpoint: PromptReverseCheckpoint = reusableCheckpoint(run.checkpoint, run.videoUrl, options);
  // A run that is cut off now must know its options when it goes on.
  onCheckpoint(checkpoint);

  const { film, references } = await prepare(run, {
    checkpoint,
    saveCheckpoint: () => onCheckpoint(checkpoint),
    log,
    tools: toolsOf(deps),
    deps,
  });
  const { analysis, audio, segments, transcriptionModel, rawAnalysis, deferred } = film;
  await run.onAnalysisReady(analysis);
  log('analysis', `${recordsIn(analysis.storyboards).length} shots`);
  if (deferred) throw deferred;

  checkCancelled(signal);
  run.onProgress({
    stage: 'prompts',
    label: '正在生成提示词',
    detail: '素材分析已保存，正在整理目标模型的分镜提示词。',
  });
  const written = await buildSeedancePrompt({ analysis, references, audio, options, cfg, signal, log }, deps);
  log('prompts', written.promptSource);
  return {
    ...written,
    analysis,
    references,
    models: { vision: cfg.models.vision, text: cfg.models.text },
    rawAnalysis,
    stageLog,
    audio: { review: audio.review ?? null, segments, transcriptionModel },
    adapterAudio: audio,
  };
}

/**
 * Turns a film into prompts. What was paid for goes to `onCheckpoint` at once; a run that gets it back goes on from
 * there.
 */
export const runVideo: RunVideo = async (run, deps = {}) => {
  const { media, signal } = run;
  try {
    return await analyseAndWrite(run, deps);
  } catch (error) {
    if (!signal.aborted && !isReverseError(error, 'TASK_CANCELLED')) throw error;
    await media.cancel().catch(() => {});
    throw new PromptReverseError('TASK_CANCELLED', '已取消', undefined, error);
  } finally {
    await media.cleanup().catch(() => {});
  }
};
