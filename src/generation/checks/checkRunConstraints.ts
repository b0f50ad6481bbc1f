/*
 * Decides whether a run may start and, if not, what to tell the user. It counts the resolved
 * references, infers the task that will run, and passes both with the input to a list of checks.
 * Each check picks out the models it concerns and answers undefined for the others. The first
 * answer in list order becomes the problem.
 */
import type { NodeMode } from '@/canvas/model/records';
import type { GenerationConfig } from '@/models/contract/generationConfig';
import type { TaskType } from '@/models/contract/taskTypes';
import { checkKlingTtsText, isKlingTtsModel } from '@/models/speech/gatewaySpeech';
import { checkSeedAudioRequest, isSeedAudioModel } from '@/models/speech/seedAudio';
import { longestShotText, withMarks } from '@/models/video/relays/klingOfficial';
import type { CatalogModel } from '../catalogue/modelCatalog';
import { resolveEffectiveTaskType } from '../rules/inferTaskType';
import { seedanceReferenceLimits } from '../rules/referenceLimits';
import type { StoryboardShot } from '../shots/records';
import { buildShotPrompt, shotTitle, storyboardDuration, storyboardQualifies } from '../shots/storyboard';
import {
  type ConstraintVerdict,
  checkImageModelConstraints,
  checkVideoModelConstraints,
} from './modelConstraints';

/** A run at the moment of its start, with its references resolved to addresses. */
export interface RunConstraintInput {
  modelId: string;
  mode: NodeMode;
  taskType?: TaskType | null;
  activeModel?: Partial<Pick<CatalogModel, 'name' | 'capabilities' | 'config'>>;
  /** The pictures that the user chose, with those that mentions name. */
  expectedReferenceCount: number;
  /**
   * Of these three lists the checks use just the lengths.
   */
  allRefImages: readonly string[];
  combinedRefVideos: readonly string[];
  combinedRefAudios: readonly string[];
  finalPrompt: string;
  omniStoryboardShots?: readonly Partial<StoryboardShot>[];
  normalizedConfig: GenerationConfig;
  selectedAudioNodes?: readonly unknown[];
  seedAudioRefImages?: readonly unknown[];
}

interface Run extends RunConstraintInput {
  effectiveTaskType: TaskType | null;
  images: number;
  videos: number;
  audios: number;
}

/**
 * Undefined lets the run pass, also when the check doesn't concern the model. An empty text still
 * stops it, without a message.
 */
type Check = (run: Run) => string | undefined;

const problemOf = (verdict: ConstraintVerdict) => (verdict.ok ? undefined : verdict.error);

/** Whether sounds are the only references, of which only the latest Seedance makes a film. */
const isSoundAlone = (modelId: string, pictures: number, sounds: number) =>
  sounds > 0 && pictures === 0 && !modelId.includes('seedance-2-5');
const soundAloneText = '音频不能单独作为参考，请再添加至少 1 张图片或 1 段视频';

const arkSeedance: Check = ({ modelId, activeModel, expectedReferenceCount, images, videos, audios }) => {
  if (!modelId.startsWith('volcengine-seedance-')) return undefined;
  // Films count as pictures here, since either may go along with a sound.
  if (isSoundAlone(modelId, images + videos, audios)) return soundAloneText;
  // Fewer pictures resolved than were chosen means that some couldn't be read. The run stops here,
  // or it would go on without them.
  if (images < expectedReferenceCount) {
    return `Seedance 2.0 参考图解析失败：已选择 ${expectedReferenceCount} 张，仅成功读取 ${images} 张。请检查 @资产文件是否仍存在，避免退化成文生视频。`;
  }
  const { maxImages, maxVideos, maxAudios } = seedanceReferenceLimits(activeModel?.config);
  if (images > maxImages) return `Seedance 最多支持 ${maxImages} 张图片参考`;
  if (videos > maxVideos) return `Seedance 最多支持 ${maxVideos} 段视频参考`;
  return audios > maxAudios ? `Seedance 最多支持 ${maxAudios} 段音频参考` : undefined;
};

const multiReference: Check = ({ modelId: id, activeModel, taskType, images }) => {
  // Looks at the task that was asked for, not the inferred one.
  if (taskType !== 'MULTI_REF') return undefined;
  // Without a stated maximum, Infinity lets any number of pictures pass.
  const { maxReferenceImages: most = Infinity } = activeModel?.config ?? {};
  if (id === 'doubao-seedance-1-0-lite-i2v-250428' && images > most) {
    return `Seedance 1.0 Lite I2V 的参考图（本地图片 + @资产）最多支持 ${most} 张`;
  }
  if (!id.startsWith('viduq')) return undefined;
  if (images > most) return `Vidu 参考图模式最多支持 ${most} 张图片或 @资产`;
  return images === 0 ? 'Vidu 参考图模式至少需要 1 张图片或 @资产' : undefined;
};

/** Judged by the pictures: the inferred task of such a model is always the one that it can do. */
const imageOnlyModel: Check = ({ mode, activeModel = {}, images }) => {
  const { name, capabilities = [] } = activeModel;
  // A model that states no capabilities passes, as the empty list lacks IMG2IMG.
  const needsImage =
    mode === 'IMAGE' && capabilities.includes('IMG2IMG') && !capabilities.includes('TXT2IMG');
  return needsImage && images === 0 ? `${name || '当前能力'}仅支持图生图，请先添加 1 张参考图` : undefined;
};

/** A model of one task, whose pictures share their slots with a film. */
const sharedSlots: Check = run => {
  const { activeModel, finalPrompt, omniStoryboardShots = [], images, videos } = run;
  const { config = {} } = activeModel ?? {};
  const { maxReferenceImages = 0, maxImagesPlusVideos, supportedDurations = [] } = config;
  // Both must be set: the flag picks the models, and the slot arithmetic below needs the number.
  if (!config.mixesInImageTask || !maxImagesPlusVideos) return undefined;
  // Shots that don't qualify as a storyboard are left out of the length and text checks, though
  // the test for an empty console still counts them.
  const shots = storyboardQualifies(omniStoryboardShots) ? omniStoryboardShots : [];
  const seconds = storyboardDuration(shots);
  const longest = Math.max(...supportedDurations);
  if (seconds > longest)
    return `「${activeModel?.name}」最长 ${longest} 秒，分镜合计 ${seconds} 秒，请先缩短分镜`;
  // Measures the text as built and marked, which can be longer than what the user typed into the
  // shot.
  const lengths = shots.map(shot => withMarks(buildShotPrompt(shot)).length);
  // Finds the first shot that is too long. Index 0 is a real hit, hence the comparison with 0
  // below.
  const wordy = lengths.findIndex(length => length > longestShotText);
  if (wordy >= 0)
    return `「${shotTitle(wordy)}」连同整体设置共 ${lengths[wordy]} 字，最多 ${longestShotText} 字，请先缩短`;
  // A press on the empty console is no mistake that needs telling.
  if (!finalPrompt.trim() && images + videos === 0 && omniStoryboardShots.length === 0) return '';
  // A film takes one of the shared slots. With 5 slots and a maximum of 7 pictures, a run with a
  // film may carry 4 pictures and one without may carry 7.
  const mostImages = videos > 0 ? maxImagesPlusVideos - 1 : maxReferenceImages;
  return videos > 1 || images > mostImages
    ? `「${activeModel?.name}」最多支持 ${maxReferenceImages} 张参考图，或 ${maxImagesPlusVideos - 1} 张参考图和 1 个参考视频`
    : undefined;
};

const parloSeedance: Check = ({ modelId, activeModel, taskType, images, videos, audios }) => {
  // Holds for the multimodal task alone, and again by the task asked for. The test for no
  // references comes first, so the later ones can assume at least one.
  if (!modelId.startsWith('parlo-seedance-') || taskType !== 'MULTIMODAL') return undefined;
  if (images + videos + audios === 0) {
    return '多模态视频需要至少一个图片、视频或音频引用。若无参考素材请改用「文生视频」。';
  }
  if (isSoundAlone(modelId, images + videos, audios)) return soundAloneText;
  const { maxImages, maxVideos, maxAudios } = seedanceReferenceLimits(activeModel?.config);
  if (images > maxImages) return `图片引用最多支持 ${maxImages} 张`;
  if (videos > maxVideos) return `视频引用最多支持 ${maxVideos} 段`;
  return audios > maxAudios ? `音频引用最多支持 ${maxAudios} 段` : undefined;
};

const relayedModel: Check = run => {
  // Takes the ratio as the console holds it, where an open one reads 'auto', and hands it on under
  // the name that the constraint checks expect.
  const { aspectRatioValue: aspectRatio, imageSize, videoSize, ...settings } = run.normalizedConfig;
  const request = {
    modelId: run.modelId,
    taskType: run.effectiveTaskType,
    prompt: run.finalPrompt,
    aspectRatio,
    imageCount: run.images,
  };
  if (run.mode === 'IMAGE') {
    const { quality, count: outputCount } = settings;
    return problemOf(checkImageModelConstraints({ ...request, resolution: imageSize, quality, outputCount }));
  }
  // Any mode other than IMAGE reaches the video constraints.
  const clips = { videoCount: run.videos, audioCount: run.audios, duration: settings.duration };
  return problemOf(checkVideoModelConstraints({ ...request, ...clips, resolution: videoSize }));
};

const speech: Check = run => {
  const { modelId: id, finalPrompt: text, selectedAudioNodes = [], seedAudioRefImages = [] } = run;
  // The two speech families have separate rules: this one is judged by its text alone, the other
  // by its text and the number of its references.
  if (isKlingTtsModel(id)) return problemOf(checkKlingTtsText(text));
  if (!isSeedAudioModel(id)) return undefined;
  // A preset voice is sent only when there are no references, so it can't clash with them.
  return problemOf(
    checkSeedAudioRequest({
      text,
      audioCount: selectedAudioNodes.length,
      imageCount: seedAudioRefImages.length,
    }),
  );
};

/**
 * The order decides which problem the user reads when several apply: the checks written for
 * certain models speak before the general constraints.
 */
const checks: readonly Check[] = [
  arkSeedance,
  multiReference,
  imageOnlyModel,
  sharedSlots,
  parloSeedance,
  relayedModel,
  speech,
];

/** The last check before anything is paid: the task that will really run, and the limit that it breaks. */
export function checkRunConstraints(input: RunConstraintInput): {
  effectiveTaskType: TaskType | null;
  /** In the user's words. An empty text needs no telling. */
  problem?: string;
} {
  const [images, videos, audios] = [
    input.allRefImages.length,
    input.combinedRefVideos.length,
    input.combinedRefAudios.length,
  ];
  // Inferred from the resolved counts, not from what was chosen, so a reference that couldn't be
  // read doesn't sway the task.
  const effectiveTaskType = resolveEffectiveTaskType({
    mode: input.mode,
    activeModel: { id: input.modelId, capabilities: input.activeModel?.capabilities },
    taskType: input.taskType,
    selectedImageCount: images,
    selectedVideoCount: videos,
    selectedAudioCount: audios,
  });
  const run = { ...input, effectiveTaskType, images, videos, audios };
  // All the checks run, even after one has found a problem, so each must cope with input that
  // another refuses. The comparison with undefined keeps an empty text as an answer; a test for
  // truth would skip it and report a later problem or none.
  const problem = checks.map(check => check(run)).find(found => found !== undefined);
  return { effectiveTaskType, problem };
}
