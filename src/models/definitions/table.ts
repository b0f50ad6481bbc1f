import type { ModelConfig, ProviderId, VideoModelConfig } from '../contract/modelConfig';

/** Definitions by their ids, in the order in which pickers list them. */
export type ModelTable = Readonly<Record<string, ModelConfig>>;

/** What most models have in common. Where a definition doesn't name the usual choice, it is the first of its list. */
const withUsualFields = (model: ModelConfig): ModelConfig => ({
  ...((model.mode === 'IMAGE' || model.mode === 'VIDEO') && {
    ratioDisplayFormat: 'ratio_colon',
    ratioApiFormat: 'aspect_ratio',
  }),
  supportsReferenceVideo: Number(model.maxReferenceVideos) > 0 || undefined,
  defaultRatio: model.supportedRatios?.[0],
  defaultSize: model.supportedSizes?.[0],
  defaultDuration: model.supportedDurations?.[0],
  ...model,
});

export function modelTable(...models: readonly ModelConfig[]): ModelTable {
  return Object.fromEntries(models.map(model => [model.id, withUsualFields(model)]));
}

/** Video models of one provider, which knows them by their internal ids. */
export const videosOf =
  (providerId: ProviderId) =>
  (model: Omit<VideoModelConfig, 'mode' | 'providers'>): VideoModelConfig => ({
    mode: 'VIDEO',
    providers: { [providerId]: {} },
    ...model,
  });

export const videoTable = (...models: readonly VideoModelConfig[]): ModelTable => modelTable(...models);

/** Groups of fields that the requests of many video models carry. */
export const timed = ['taskType', 'duration'] as const;
export const seeded = [...timed, 'seed'] as const;
export const clips = ['referenceVideos', 'referenceAudios'] as const;
export const seedanceFields = [...seeded, ...clips, 'audio', 'containsFace'] as const;

/** Every whole second between two lengths. */
export const secondsBetween = (shortest: number, longest: number): number[] =>
  Array.from({ length: longest - shortest + 1 }, (_, index) => shortest + index);

/** The tasks that begin with a picture. */
export const frameTasks = ['IMG2VID', 'FIRST_FRAME', 'FIRST_LAST_FRAME'] as const;

/** The frames of a run bring their own ratio. */
export const ratioOfFrames = { supportedRatios: [] };

/** An edited video takes its length and ratio from its source, so they aren't offered for choice. */
export const asSource = { supportedDurations: [], supportedRatios: [] };

export const videoRatios = ['auto', '16:9', '4:3', '1:1', '3:4', '9:16', '21:9'];
