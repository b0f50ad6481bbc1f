import type { CatalogModel } from '@/generation/catalogue/modelCatalog';
import { isFirstLastFrameBlocked } from '@/generation/rules/autoTaskType';
import {
  getVideoModelFlags,
  isArkSeedanceModel,
  isDoubaoSeedanceModel,
  isParloSeedanceModel,
  isViduModel,
} from '@/generation/rules/modelFlags';
import { getImageToVideoMaxImages, getVideoEditImageRange } from '@/generation/rules/referenceLimits';
import type { ByKind } from '../../references/records';
import { multimodalLimitsOf } from '../../references/selection/limits';

type Model = Pick<CatalogModel, 'id' | 'capabilities' | 'config'>;

/** A model may belong to several families; the first one named here has the say. */
function familyOf(model: Model) {
  const flags = getVideoModelFlags(model);
  const families = {
    sora: flags.isSora2,
    veo31: flags.isVeo31 || flags.isVeo31Components,
    tavrelVeo: flags.isTavrelVeo,
    klingOmni: flags.isKlingOmni,
    kling: flags.isKling,
    grokOrWan: flags.isGrokVideo || flags.isWan,
    hailuo: flags.isMiniMaxHailuo,
    volcengineSeedance: isArkSeedanceModel(model.id),
    doubaoSeedance: isDoubaoSeedanceModel(model.id),
    parloSeedance: isParloSeedanceModel(model.id),
    vidu: isViduModel(model.id),
    runningHubVideo: flags.isRunningHubVideo,
    geminiImage: flags.isGemini3Pro || flags.isGemini25Flash || flags.isGemini31Flash,
    gptImage: flags.isGptImage15,
    runningHubImage: flags.isRunningHubImage,
    other: true,
  };
  return (Object.keys(families) as (keyof typeof families)[]).find(family => families[family]) ?? 'other';
}

export type ModelFamily = ReturnType<typeof familyOf>;

/** The facts by which the rows of the task-type menu are judged. */
export function taskTypeContext(model: Model, counts: ByKind<number>, resolution?: string) {
  const { id, capabilities, config } = model;
  return {
    modelId: id,
    family: familyOf(model),
    capabilities,
    images: counts.image,
    videos: counts.video,
    audios: counts.audio,
    /** The most images that the model itself names, else the usual number. */
    maxOr: (usual: number) => config.maxReferenceImages || usual,
    multimodalLimits: multimodalLimitsOf(config),
    maxImagesPlusVideos: config.maxImagesPlusVideos ?? Infinity,
    videoEditImages: getVideoEditImageRange(id),
    img2VidMax: getImageToVideoMaxImages(id),
    isFirstLastFrameBlocked: isFirstLastFrameBlocked(id, resolution),
  };
}

export type TaskTypeContext = ReturnType<typeof taskTypeContext>;
