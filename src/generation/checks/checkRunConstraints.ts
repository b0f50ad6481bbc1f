import type { NodeMode } from '@/canvas/model/records';
import { toast } from '@/kit/dialogs/toast';
import type { GenerationConfig } from '@/models/contract/generationConfig';
import type { TaskType } from '@/models/contract/taskTypes';
import { checkKlingTtsText, isKlingTtsModel } from '@/models/speech/gatewaySpeech';
import { checkSeedAudioRequest, isSeedAudioModel } from '@/models/speech/seedAudio';
import type { CatalogModel } from '../catalogue/modelCatalog';
import { resolveEffectiveTaskType } from '../rules/inferTaskType';
import {
  isArkSeedanceModel,
  isKlingOmniModel,
  isParloSeedanceModel,
  isViduModel,
  seedanceLiteModelId,
} from '../rules/modelFlags';
import { seedanceReferenceLimits } from '../rules/referenceLimits';
import type { StoryboardShot } from '../shots/records';
import { storyboardDuration, storyboardQualifies } from '../shots/storyboard';
import {
  type ConstraintVerdict,
  checkImageModelConstraints,
  checkVideoModelConstraints,
} from './modelConstraints';

/** A run at the moment of its start, with its references resolved to addresses. */
export interface RunConstraintInput {
  selectedModelId: string;
  activeMode: NodeMode;
  activeTaskType?: TaskType | null;
  activeModel?: Partial<Pick<CatalogModel, 'name' | 'capabilities' | 'config'>>;
  /** The pictures that the user chose, with those that mentions name. */
  expectedReferenceCount: number;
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

interface Refusal {
  message: string;
  type: 'warning' | 'error';
  position?: 'center';
}

type Check = (run: Run) => Refusal | undefined;

const warning = (message: string): Refusal => ({ message, type: 'warning' });
const error = (message: string): Refusal => ({ message, type: 'error' });
const centred = (verdict: ConstraintVerdict): Refusal | undefined =>
  verdict.ok ? undefined : { ...warning(verdict.error), position: 'center' };

const arkSeedance: Check = ({
  selectedModelId,
  activeModel,
  expectedReferenceCount,
  images,
  videos,
  audios,
}) => {
  if (!isArkSeedanceModel(selectedModelId)) return undefined;
  if (images < expectedReferenceCount) {
    return error(
      `Seedance 2.0 参考图解析失败：已选择 ${expectedReferenceCount} 张，仅成功读取 ${images} 张。请检查 @资产文件是否仍存在，避免退化成文生视频。`,
    );
  }
  const { maxImages, maxVideos, maxAudios } = seedanceReferenceLimits(activeModel?.config);
  if (images > maxImages) return warning(`Seedance 最多支持 ${maxImages} 张图片参考`);
  if (videos > maxVideos) return warning(`Seedance 最多支持 ${maxVideos} 段视频参考`);
  return audios > maxAudios ? warning(`Seedance 最多支持 ${maxAudios} 段音频参考`) : undefined;
};

const multiReference: Check = ({ selectedModelId: id, activeTaskType, images }) => {
  if (activeTaskType !== 'MULTI_REF') return undefined;
  if (id === seedanceLiteModelId && images > 4) {
    return warning('Seedance 1.0 Lite I2V 的参考图（本地图片 + @资产）最多支持 4 张');
  }
  if (!isViduModel(id)) return undefined;
  if (images > 7) return warning('Vidu 参考图模式最多支持 7 张图片或 @资产');
  return images === 0 ? warning('Vidu 参考图模式至少需要 1 张图片或 @资产') : undefined;
};

/** Judged by the pictures: the inferred task of such a model is always the one that it can do. */
const imageOnlyModel: Check = ({ activeMode, activeModel = {}, images }) => {
  const { name, capabilities = [] } = activeModel;
  const needsImage =
    activeMode === 'IMAGE' && capabilities.includes('IMG2IMG') && !capabilities.includes('TXT2IMG');
  return needsImage && images === 0
    ? warning(`${name || '当前能力'}仅支持图生图，请先添加 1 张参考图`)
    : undefined;
};

const klingOmni: Check = run => {
  const { selectedModelId, activeModel, finalPrompt, omniStoryboardShots = [], images, videos } = run;
  if (!isKlingOmniModel(selectedModelId)) return undefined;
  const [seconds, longest] = [
    storyboardDuration(omniStoryboardShots),
    Math.max(...(activeModel?.config?.supportedDurations ?? [])),
  ];
  if (storyboardQualifies(omniStoryboardShots) && seconds > longest)
    return warning(`「${activeModel?.name}」最长 ${longest} 秒，分镜合计 ${seconds} 秒，请先缩短分镜`);
  // A press on the empty console is no mistake that needs telling.
  if (!finalPrompt.trim() && images + videos === 0 && omniStoryboardShots.length === 0) return warning('');
  return images + videos > 12 ? warning('Kling Omni 最多支持 12 个参考素材（图片 + 视频）') : undefined;
};

const parloSeedance: Check = ({ selectedModelId, activeModel, activeTaskType, images, videos, audios }) => {
  if (!isParloSeedanceModel(selectedModelId) || activeTaskType !== 'MULTIMODAL') return undefined;
  if (images + videos + audios === 0) {
    return error('多模态视频需要至少一个图片、视频或音频引用。若无参考素材请改用「文生视频」。');
  }
  const { maxImages, maxVideos, maxAudios } = seedanceReferenceLimits(activeModel?.config);
  if (images > maxImages) return error(`图片引用最多支持 ${maxImages} 张`);
  if (videos > maxVideos) return error(`视频引用最多支持 ${maxVideos} 段`);
  return audios > maxAudios ? error(`音频引用最多支持 ${maxAudios} 段`) : undefined;
};

const relayedModel: Check = run => {
  const {
    duration,
    videoSize,
    imageSize,
    aspectRatioValue: aspectRatio,
    quality,
    count,
  } = run.normalizedConfig;
  const request = {
    modelId: run.selectedModelId,
    taskType: run.effectiveTaskType,
    prompt: run.finalPrompt,
    aspectRatio,
    imageCount: run.images,
  };
  if (run.activeMode === 'IMAGE') {
    return centred(
      checkImageModelConstraints({ ...request, resolution: imageSize, quality, outputCount: count }),
    );
  }
  const clips = { videoCount: run.videos, audioCount: run.audios };
  return centred(checkVideoModelConstraints({ ...request, ...clips, duration, resolution: videoSize }));
};

const speech: Check = run => {
  const { selectedModelId: id, finalPrompt: text, selectedAudioNodes = [], seedAudioRefImages = [] } = run;
  if (isKlingTtsModel(id)) return centred(checkKlingTtsText(text));
  if (!isSeedAudioModel(id)) return undefined;
  // A preset voice is sent only when there are no references, so it can't clash with them.
  return centred(
    checkSeedAudioRequest({
      text,
      audioCount: selectedAudioNodes.length,
      imageCount: seedAudioRefImages.length,
    }),
  );
};

const checks: readonly Check[] = [
  arkSeedance,
  multiReference,
  imageOnlyModel,
  klingOmni,
  parloSeedance,
  relayedModel,
  speech,
];

/** The last check before anything is paid. Tells the user why it refuses; else answers the task that will really run. */
export function checkRunConstraints(
  input: RunConstraintInput,
): { ok: false } | { ok: true; effectiveTaskType: TaskType | null } {
  const [images, videos, audios] = [
    input.allRefImages.length,
    input.combinedRefVideos.length,
    input.combinedRefAudios.length,
  ];
  const effectiveTaskType = resolveEffectiveTaskType({
    activeMode: input.activeMode,
    activeModel: { id: input.selectedModelId, capabilities: input.activeModel?.capabilities },
    activeTaskType: input.activeTaskType,
    selectedImageCount: images,
    selectedVideoCount: videos,
    selectedAudioCount: audios,
  });
  for (const check of checks) {
    const refusal = check({ ...input, effectiveTaskType, images, videos, audios });
    if (!refusal) continue;
    if (refusal.message) toast[refusal.type](refusal.message, { position: refusal.position });
    return { ok: false };
  }
  return { ok: true, effectiveTaskType };
}
