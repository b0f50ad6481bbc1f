import { errorMessage } from '@/common/errors';
import type { OrderedQuestion } from '../../asking/orderAnswer';
import { checkCancelled } from '../../asking/reverseError';
import type { ExtractedFrame } from '../../media/bridge';
import { motionLayout, planSheets, type SheetLayout } from '../../media/sheets/planSheets';
import type { Interval, ModelAnswer } from '../../records';
import { askModel, type FilmRun } from '../filmRun';
import { motionTimes } from './motionWindows';

export interface Check {
  run: FilmRun;
  frames: readonly ExtractedFrame[];
  cuts: readonly number[];
  /** The time after which no further question may begin. */
  deadlineAt: number;
}

const outputSchema = {
  segments: [
    {
      start_ms: 0,
      end_ms: 0,
      camera_movement: '机位或镜头的运动',
      subject_movement: '主体自身的运动',
      motion_evidence: '连续画面中看得见的依据',
      confidence: 'high|medium|low',
    },
  ],
  global_motion_summary: '',
};

/** Draws frames as a question carries them. */
export async function drawSheets(
  { tools, signal }: FilmRun,
  frames: readonly ExtractedFrame[],
  layout: SheetLayout,
) {
  const { sheets, manifest, jpegQuality } = planSheets(frames, layout);
  const images: string[] = [];
  for (const sheet of sheets) {
    images.push(await tools.renderSheet(sheet, { jpegQuality }));
    checkCancelled(signal);
  }
  return { images, manifest };
}

/** Thrown when a window's frames couldn't be made. */
export class FramesMissing extends Error {}

/** Asks the model what moves in the frames of a window. */
export async function askAboutMotion(
  { run, cuts }: Check,
  frames: readonly ExtractedFrame[],
  window: Interval,
  checkAnswer?: OrderedQuestion['check'],
): Promise<ModelAnswer> {
  const { cfg, probe, signal } = run;
  const { videoPrompts, tuning } = cfg;
  const { images, manifest } = await drawSheets(run, frames, motionLayout).catch(error => {
    checkCancelled(signal);
    throw new FramesMissing(errorMessage(error), { cause: error });
  });
  const question = {
    duration_ms: probe.durationMs,
    core_window_ms: [window.startMs, window.endMs],
    shot_boundaries_ms: cuts,
    motion_frame_manifest: manifest,
    output_schema: outputSchema,
  };
  return askModel(run, {
    model: cfg.models.vision,
    system: cfg.prompts.analysisSystem,
    user: [
      videoPrompts.motionAnalysisUserPrefix,
      videoPrompts.motionPhaseRule.replaceAll('motion_phases', 'segments'),
      videoPrompts.motionAnalysisUserSuffix,
      JSON.stringify(question),
    ].join(''),
    images,
    temperature: tuning.temperature.aux,
    timeoutMs: tuning.timeoutMs.aux,
    check: checkAnswer,
  });
}

/** The window's frames: those that the run has already, and additional ones to show movement. */
export async function framesOf({ run, frames }: Check, window: Interval): Promise<ExtractedFrame[]> {
  const times = motionTimes(window, run.probe.durationMs);
  const [first = 0, last = 0] = [times[0], times.at(-1)];
  const known = frames.filter(({ tsMs }) => tsMs >= first && tsMs <= last);
  const missing = times.filter(time => known.every(({ tsMs }) => tsMs !== time));
  if (missing.length === 0) return known;
  const { scaleMax } = run.cfg.tuning.frames;
  const added = await run.media.extractFrames(missing, { scaleMax }).catch(error => {
    checkCancelled(run.signal);
    throw new FramesMissing(errorMessage(error), { cause: error });
  });
  checkCancelled(run.signal);
  if (added.length === 0) throw new FramesMissing('补帧未返回任何帧');
  return [...known, ...added].sort((one, other) => one.tsMs - other.tsMs);
}
