import { checkCancelled, isReverseError, PromptReverseError } from '../asking/reverseError';
import { reusableCheckpoint } from '../model/checkpoint';
import { recordsIn } from '../model/values';
import type { CheckpointKeyframe, KeyframeReference, PromptReverseCheckpoint } from '../records';
import { citationOf } from '../writing/citations';
import { buildSeedancePrompt } from '../writing/seedancePrompt';
import { type AnalysedFilm, analyseFilm } from './analyseFilm';
import { type FilmRun, type RunDeps, toolsOf } from './filmRun';
import { splitWindows } from './planning/splitWindows';
import type { RunVideo, VideoRun, VideoRunResult } from './runs';
import { makeReferences, takeApart } from './takeApart';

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

/** Splits the film into frames and analyses it. Parts that the checkpoint has are reused. */
async function prepare(
  { media, cfg, options, signal, orders, onProgress, onKeyframesReady }: VideoRun,
  kit: Pick<FilmRun, 'checkpoint' | 'saveCheckpoint' | 'log' | 'tools' | 'deps'>,
): Promise<Prepared> {
  const { checkpoint, saveCheckpoint, log } = kit;
  const { keyframes, analysis: kept } = checkpoint;
  const film = kept?.bgmEnabled === (options.bgmEnabled === true) ? structuredClone(kept) : undefined;
  checkCancelled(signal);
  if (film && keyframes.length > 0 && keyframes.every(({ path }) => path)) {
    log('checkpoint', 'analysis + keyframes');
    return { film, references: keyframes.map(keptReference) };
  }

  const common = { ...kit, cfg, media, signal, orders, progress: onProgress };
  const { probe, ...seen } = await takeApart(common);
  const references = await makeReferences(seen, common);
  const paths = await onKeyframesReady(references);
  const windows = splitWindows(probe.durationMs, seen.cuts, cfg.tuning.frames);
  checkpoint.keyframes = references.map((reference, at) => keptKeyframe(reference, paths[at]));
  checkpoint.windowsTotal = windows.length;
  saveCheckpoint();
  checkCancelled(signal);
  if (film) return { film, references };
  return { film: await analyseFilm({ ...common, options, probe }, { ...seen, windows }), references };
}

async function analyseAndWrite(run: VideoRun, deps: RunDeps): Promise<VideoRunResult> {
  const { cfg, options, signal, orders, onCheckpoint } = run;
  const startedAt = Date.now();
  const stageLog: VideoRunResult['stageLog'] = [];
  const log = (stage: string, detail: string) =>
    void stageLog.push({ stage, atMs: Date.now() - startedAt, detail });
  const checkpoint: PromptReverseCheckpoint = reusableCheckpoint(run.checkpoint, run.videoUrl, options);
  // The checkpoint is saved at the start: a resumed run needs its options.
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
  const written = await buildSeedancePrompt(
    { analysis, references, audio, options, cfg, signal, orders, log },
    deps,
  );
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
 * Turns a film into prompts. Every paid answer goes to `onCheckpoint` at once, and a run that is given this checkpoint
 * goes on from there.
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
