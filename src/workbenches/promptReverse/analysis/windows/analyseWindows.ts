import { canFallBack, checkCancelled, PromptReverseError, reworded } from '../../asking/reverseError';
import { planWindowSheet } from '../../media/sheets/planSheets';
import { intervalKey } from '../../model/checkpoint';
import type { Interval, ModelAnswer } from '../../records';
import { askModel, type FilmRun, type SeenFilm } from '../filmRun';
import { cutsWithin, shotsWithin } from '../planning/splitWindows';
import { analyseShots } from './analyseShots';
import { normaliseWindowAnswer } from './normaliseWindowAnswer';
import { pickWindowFrames } from './pickWindowFrames';
import { buildWindowUserText } from './windowText';

async function analyseSheet(run: FilmRun, film: SeenFilm, window: Interval): Promise<ModelAnswer> {
  const { cfg, options, probe, tools } = run;
  const { frames: limits, temperature, timeoutMs } = cfg.tuning;
  const { frames, cuts, quality } = film;
  const chosen = pickWindowFrames(frames, window, cuts, { count: limits.perBatch, quality });
  const sheet = planWindowSheet(chosen, limits.perBatch);
  const picture = await tools.renderSheet(sheet, { jpegQuality: limits.sheetJpegQuality });
  const answer = await askModel(run, {
    model: cfg.models.vision,
    system: cfg.prompts.analysisSystem,
    user: buildWindowUserText({
      durationMs: probe.durationMs,
      window,
      frameManifest: sheet.manifest,
      shotBoundariesMs: cutsWithin(window, cuts),
      options,
      prompts: cfg.videoPrompts,
    }),
    images: [picture],
    temperature: temperature.video,
    timeoutMs: timeoutMs.batch,
    check: json => normaliseWindowAnswer(json, window),
  });
  return { ...answer, json: normaliseWindowAnswer(answer.json, window) };
}

const seconds = (ms: number) => (ms / 1000).toFixed(1);

/** Analyses a film window by window. Each answer is saved at once, and a saved one isn't paid for again. */
export async function analyseWindows(
  run: FilmRun,
  film: SeenFilm,
  windows: readonly Interval[],
): Promise<ModelAnswer[]> {
  const { checkpoint, signal, log } = run;
  const answers: ModelAnswer[] = [];
  let mayUseSheets = true;

  async function analyse(window: Interval): Promise<ModelAnswer> {
    const hasShots = shotsWithin(window, film.cuts).some(shot => checkpoint.shots[intervalKey(shot)]);
    if (mayUseSheets && !hasShots) {
      try {
        return await analyseSheet(run, film, window);
      } catch (error) {
        if (!canFallBack(error)) throw error;
        mayUseSheets = false;
        log('sheet-fallback', `${window.startMs}-${window.endMs}: ${error.code}`);
      }
    }
    return analyseShots(run, film, window);
  }

  for (const [at, window] of windows.entries()) {
    checkCancelled(signal);
    const total = windows.length;
    run.progress({
      stage: 'visual',
      label: `正在分析画面 第 ${at + 1}/${total} 组`,
      detail: `内容分析第 ${at + 1}/${total} 组。`,
      completed: at,
      total,
    });
    const key = intervalKey(window);
    if (checkpoint.windows[key]) log('checkpoint', `window ${key}`);
    else {
      checkpoint.windows[key] = await analyse(window).catch(error => {
        if (!(error instanceof PromptReverseError)) throw error;
        const span = `${seconds(window.startMs)}～${seconds(window.endMs)}`;
        throw reworded(error, `视频第 ${span} 秒分析未完成：${error.message}`);
      });
      run.saveCheckpoint();
    }
    answers.push(structuredClone(checkpoint.windows[key]));
  }
  return answers;
}
