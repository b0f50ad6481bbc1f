import { checkCancelled } from '../asking/reverseError';
import { textsIn } from '../model/values';
import type { FinishedAnalysis, Interval } from '../records';
import { sourceGeometry } from '../writing/geometry';
import { fitStoryboardsToShots } from '../writing/timeline/fitStoryboardsToShots';
import { applySubtitlePolicy } from '../writing/timeline/subtitlePolicy';
import { launchChecks } from './checks/launchChecks';
import { mergeChecks } from './checks/mergeChecks';
import type { StoppingError } from './checks/stopping';
import type { FilmRun } from './filmRun';
import { runAudioStage } from './sound/runAudioStage';
import type { FilmParts } from './takeApart';
import { analyseWindows } from './windows/analyseWindows';
import { mergeWindowAnswers } from './windows/mergeWindowAnswers';

/** The time limit of the checks. The rest of the analysis goes on without those that aren't done. */
const checksMs = 45 * 60_000;

const skipTexts: Record<StoppingError['code'], string> = {
  AI_QUOTA_EXHAUSTED: '上游额度不足，已跳过语音识别与人声核查。',
  AI_REQUEST_FAILED: '网络连接中断，已跳过语音识别与人声核查。',
};

interface FilmToAnalyse extends Omit<FilmParts, 'probe'> {
  windows: readonly Interval[];
}

export interface AnalysedFilm extends FinishedAnalysis {
  /**
   * The account ran empty, or the network failed, when the analysis was nearly done. The run shows its analysis first
   * and ends then.
   */
  deferred?: StoppingError;
}

/** Analyses a film's pictures and sound. Every paid answer is saved in the checkpoint at once. */
export async function analyseFilm(run: FilmRun, film: FilmToAnalyse): Promise<AnalysedFilm> {
  const { options, probe, checkpoint, signal } = run;
  const { frames, cuts, windows } = film;
  const { durationMs } = probe;
  const analysing = analyseWindows(run, film, windows);
  const checks = launchChecks({ run, frames, cuts, deadlineAt: Date.now() + checksMs }, analysing);
  try {
    const answers = await analysing;
    run.progress({
      stage: 'visual',
      label: '正在校验画面细节',
      detail: '分镜内容已完成，正在合并运镜与人物表情、动作的校验结果。',
      completed: windows.length,
      total: windows.length,
    });
    const merged = mergeWindowAnswers(
      answers.map(({ json }) => json),
      durationMs,
    );
    Object.assign(merged, {
      source_geometry: sourceGeometry(probe.width, probe.height),
      has_audio: probe.hasAudio,
      subtitles_enabled: options.subtitlesEnabled,
    });
    const analysis = fitStoryboardsToShots(merged, durationMs, cuts, {
      forceDetectedIntervals: film.isSceneDetected || cuts.length > 0,
    });
    analysis.warnings = textsIn(analysis.warnings);

    const checked = mergeChecks(analysis, await checks.results);
    const skipWarning = checked.deferred && skipTexts[checked.deferred.code];
    const sound = await runAudioStage(run, analysis, { skipWarning });
    applySubtitlePolicy(analysis, options.subtitlesEnabled);

    const deferred = checked.deferred ?? sound.deferred;
    const finished: FinishedAnalysis = {
      bgmEnabled: options.bgmEnabled === true,
      analysis,
      audio: sound.audio,
      segments: sound.segments,
      transcriptionModel: sound.transcriptionModel,
      rawAnalysis: JSON.stringify({ windows: answers.map(({ raw }) => raw), ...checked.raw }),
    };
    if (!deferred) {
      checkpoint.analysis = structuredClone(finished);
      run.saveCheckpoint();
    }
    checkCancelled(signal);
    return { ...finished, deferred };
  } catch (error) {
    checks.stop();
    throw error;
  }
}
