import type { ModelConfig } from '../contract/modelConfig';
import { type RunningHubImageModel, runningHubImageSchemas } from '../image/runningHub/schemas';

/** The choices that a model of the task API offers: exactly those that its requests can carry. */
export function imageOptionsOf(upstreamModel: RunningHubImageModel): Partial<ModelConfig> {
  const schema = runningHubImageSchemas[upstreamModel];
  const { aspectRatio: ratio, aspectRatioPixelMap, resolution, quality = schema.modelVersion } = schema;
  // Where "auto" becomes a ratio of the studio's choice, it isn't offered.
  const leavesRatioOpen = ratio && !ratio.required && !ratio.autoValue;
  const ratios = ratio
    ? [...(leavesRatioOpen ? ['auto'] : []), ...ratio.accepted]
    : Object.keys(aspectRatioPixelMap ?? {});
  return {
    supportedRatios: ratios,
    ...(resolution && {
      supportedSizes: resolution.accepted.map(size => size.toUpperCase()),
      defaultSize: resolution.default.toUpperCase(),
    }),
    ...(quality && { supportedQualities: quality.accepted, defaultQuality: quality.default }),
    ...(schema.dimensions && { supportsCustomDimensions: true }),
    ...(schema.mjParams && { supportedMjParams: schema.mjParams }),
    ...(schema.hdRequired && { supportsHd: true }),
    ...(schema.zImage?.lora && { supportsLoraStrength: true }),
    // An edited picture keeps its shape.
    ...((schema.editPromptImageOnly || aspectRatioPixelMap) && {
      taskTypeOverrides: { IMG2IMG: { supportedRatios: [] } },
    }),
  };
}

/** How long a prompt, and how many references, a request of the task API can hold. */
export function imageInputsOf(upstreamModel: RunningHubImageModel): Partial<ModelConfig> {
  const { promptMin, promptMax, singleImageInput, editPromptImageOnly } =
    runningHubImageSchemas[upstreamModel];
  const takesOne = singleImageInput || editPromptImageOnly;
  return {
    promptMin,
    promptMax,
    ...(takesOne
      ? { referenceImageType: 'single', maxReferenceImages: 1 }
      : { referenceImageType: 'multiRef', maxReferenceImages: 10 }),
  };
}
