import { getModelConfig } from '@/models/definitions/modelConfigs';

export interface ReferenceQuota {
  /** The most pictures that the model takes. */
  maxImages: number;
  limit: number;
  remaining: number;
  overflow: number;
}

/** The number of references that still fit. The photo takes one place, and its copy with the marks another. */
export function referenceQuota(
  modelId: string | undefined,
  count: number,
  hasAnnotations: boolean,
): ReferenceQuota {
  const known = modelId && getModelConfig(modelId)?.maxReferenceImages;
  const maxImages = known && known > 0 ? known : 14;
  const limit = Math.max(0, maxImages - 1 - (hasAnnotations ? 1 : 0));
  return { maxImages, limit, remaining: Math.max(0, limit - count), overflow: Math.max(0, count - limit) };
}

export const quotaWarning = ({ maxImages, limit }: ReferenceQuota) =>
  `当前模型最多 ${maxImages} 张图，参考图最多 ${limit} 张`;
