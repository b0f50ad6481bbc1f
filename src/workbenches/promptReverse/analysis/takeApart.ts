import { checkCancelled, PromptReverseError } from '../asking/reverseError';
import type { MediaProbe } from '../media/bridge';
import type { KeyframeReference } from '../records';
import { citationOf } from '../writing/citations';
import type { FilmRun, SeenFilm } from './filmRun';
import { chooseKeyframes } from './planning/chooseKeyframes';
import { planFrames } from './planning/planFrames';
import { parseSceneScores, selectSceneCuts } from './planning/sceneCuts';

export interface FilmParts extends SeenFilm {
  probe: MediaProbe;
  /** Whether scene detection has run. If so, a film without cuts is a single shot. */
  isSceneDetected: boolean;
}

type Kit = Pick<FilmRun, 'cfg' | 'media' | 'tools' | 'signal' | 'progress' | 'log'>;

/** Finds a film's cuts, and takes the frames for the models. */
export async function takeApart({ cfg, media, tools, signal, progress, log }: Kit): Promise<FilmParts> {
  progress({ stage: 'preparing', label: '准备分析', detail: '正在读取素材信息。' });
  const probe = await media.probe();
  const { durationMs, width, height, hasAudio } = probe;
  log('probe', `${durationMs}ms ${width}x${height} audio=${hasAudio}`);
  checkCancelled(signal);

  const step = { stage: 'frames', label: '正在准备关键帧' } as const;
  progress({ ...step, detail: '正在检测镜头切换并提取关键帧。' });
  const scores = await media.sceneScoresOutput();
  const cuts = selectSceneCuts(parseSceneScores(scores ?? ''), durationMs, cfg.tuning);
  log('cuts', cuts.join(','));
  const limits = cfg.tuning.frames;
  const frames = await media.extractFrames(planFrames(durationMs, cuts, limits), {
    scaleMax: limits.scaleMax,
    onProgress: (completed, total) =>
      progress({ ...step, detail: `已完成 ${completed}/${total} 张关键帧提取。`, completed, total }),
  });
  if (frames.length === 0) throw new PromptReverseError('VIDEO_FRAME_EXTRACT_FAILED', '关键帧提取失败。');
  checkCancelled(signal);

  const qualities = await Promise.all(frames.map(({ dataUrl }) => tools.quality(dataUrl)));
  return {
    probe,
    cuts,
    frames,
    quality: index => qualities[index] ?? 0,
    isSceneDetected: scores !== null,
  };
}

/** The key frames as the prompts may cite them. */
export async function makeReferences(
  film: SeenFilm,
  { tools, log }: Pick<FilmRun, 'tools' | 'log'>,
): Promise<KeyframeReference[]> {
  const references = await Promise.all(
    chooseKeyframes(film).map(async (frame, at) => {
      const name = `参考图${at + 1}`;
      return {
        token: citationOf(name),
        name,
        role: '候选参考图',
        source: 'video_keyframe',
        timestamp_ms: frame.tsMs,
        frameIndex: frame.index,
        ...(await tools.referenceImage(frame.dataUrl)),
        qualityScore: Math.round(film.quality(frame.index) * 100) / 100,
      };
    }),
  );
  log('references', references.map(({ name, timestamp_ms }) => `${name}@${timestamp_ms}`).join(','));
  return references;
}
