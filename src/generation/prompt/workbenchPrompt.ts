import type { CanvasNodeData } from '@/canvas/model/records';
import { isRecord } from '@/common/isRecord';

/**
 * The prompt as the user typed it for a node, without a run's additions. The `prompt` of a layers node is its title.
 */
export function readNodePromptText({
  draftPrompt,
  originalPrompt,
  prompt,
  nodeKind,
}: CanvasNodeData): string {
  return firstText(draftPrompt, originalPrompt, nodeKind === 'layers' ? '' : prompt);
}

function firstText(...values: unknown[]): string {
  return values.find(value => typeof value === 'string') ?? '';
}

/** Without what its card wrote, a node has the decorations of its last run. */
export const clearedExtras = {
  workbenchPrefixPrompt: undefined,
  workbenchSuffixPrompt: undefined,
  workbenchFilmFilter: undefined,
  workbenchStyle: undefined,
  workbenchViewMode: undefined,
  workbenchCameraSettings: undefined,
  workbenchQuickFunctionId: undefined,
};

/** A node's decorations. What its card wrote wins over those of its last run, also when it cleared them. */
export function readWorkbenchExtras(data: CanvasNodeData) {
  const camera = [data.workbenchCameraSettings, data.cameraSettings].find(isRecord) ?? {};
  return {
    prefixPrompt: firstText(data.workbenchPrefixPrompt, data.prefixPrompt),
    suffixPrompt: firstText(data.workbenchSuffixPrompt, data.suffixPrompt),
    filmFilter: firstText(data.workbenchFilmFilter, data.filmFilter),
    style: firstText(data.workbenchStyle, data.style),
    viewMode: firstText(data.workbenchViewMode, data.viewMode) || 'none',
    quickFunctionId: firstText(data.workbenchQuickFunctionId, data.quickFunctionId) || undefined,
    cameraSettings: {
      camera: firstText(camera.camera),
      lens: firstText(camera.lens),
      focalLength: firstText(camera.focalLength),
      lensType: firstText(camera.lensType),
    },
  };
}
