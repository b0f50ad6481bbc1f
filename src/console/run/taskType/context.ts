import type { CatalogModel } from '@/generation/catalogue/modelCatalog';
import { isFirstLastFrameBlocked } from '@/generation/rules/autoTaskType';
import type { ByKind } from '../../references/records';

type Model = Pick<CatalogModel, 'id' | 'capabilities' | 'config'>;

/** The facts by which the rows of the task-type menu are judged. */
export const taskTypeContext = (
  { id, capabilities, config }: Model,
  counts: ByKind<number>,
  resolution?: string,
  frames = counts.image,
) => ({
  modelId: id,
  capabilities,
  config,
  images: counts.image,
  videos: counts.video,
  audios: counts.audio,
  frames,
  isFirstLastFrameBlocked: isFirstLastFrameBlocked(id, resolution),
});

export type TaskTypeContext = ReturnType<typeof taskTypeContext>;
