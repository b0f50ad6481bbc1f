import { isUsableText } from './nodeContent';
import type { CanvasNodeData, NodeMode } from './records';

export interface ParameterValues {
  aspectRatio?: string;
  aspectRatioValue?: string;
  imageSize?: string;
  quality?: string;
  duration?: number;
  videoSize?: string;
}

type ParameterKey = Exclude<keyof ParameterValues, 'aspectRatio'>;

/** The parameters that a node can set for a run of its mode. */
const parameterKeys: Partial<Record<NodeMode, readonly ParameterKey[]>> = {
  IMAGE: ['aspectRatioValue', 'imageSize', 'quality'],
  VIDEO: ['aspectRatioValue', 'duration', 'videoSize'],
};

export function pickParameters(values: Readonly<Record<string, unknown>>, mode: NodeMode): ParameterValues {
  const isUsable = (key: ParameterKey) =>
    key === 'duration' ? Number.isFinite(values[key]) && Number(values[key]) > 0 : isUsableText(values[key]);
  const usable = (parameterKeys[mode] ?? []).filter(isUsable);
  return Object.fromEntries(usable.map(key => [key, values[key]]));
}

/** Clears what a launcher was seeded with. */
export const clearedSeeds = {
  extendSeedVideoSize: undefined,
  seedConfigDuration: undefined,
  seedConfigAspectRatio: undefined,
} satisfies Partial<CanvasNodeData>;

/** The parameters that a launcher was seeded with. */
export function seedParameters(data: CanvasNodeData): ParameterValues {
  const { extendSeedVideoSize: videoSize, seedConfigDuration: duration, seedConfigAspectRatio: ratio } = data;
  return {
    ...(isUsableText(videoSize) && { videoSize }),
    ...(typeof duration === 'number' && Number.isInteger(duration) && duration > 0 && { duration }),
    ...(isUsableText(ratio) && { aspectRatio: ratio === 'auto' ? 'Auto' : ratio, aspectRatioValue: ratio }),
  };
}

/** A choice in the node's card counts for its model until a run that was started later says otherwise. */
function workbenchChoice(data: CanvasNodeData, modelId: string, mode: NodeMode): ParameterValues {
  const { workbenchParams: chosen, apiModel, loadingStartedAt = 0 } = data;
  const counts =
    chosen?.model === modelId &&
    typeof chosen.at === 'number' &&
    (chosen.model !== apiModel || chosen.at > loadingStartedAt);
  return counts ? pickParameters(chosen, mode) : {};
}

/** What a node's last run and its card say about the console's parameters for a model. */
export function resolveNodeParamOverrides(
  data: CanvasNodeData,
  modelId: string | undefined,
  mode: NodeMode,
): { overrides: ParameterValues; userChoice: ParameterValues } {
  if (!modelId || !parameterKeys[mode]) return { overrides: {}, userChoice: {} };
  const lastRun = data.apiModel === modelId ? { ...data, aspectRatioValue: data.aspectRatio } : {};
  const userChoice = workbenchChoice(data, modelId, mode);
  return { overrides: { ...pickParameters(lastRun, mode), ...userChoice }, userChoice };
}
