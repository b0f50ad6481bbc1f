import { readablePromptText } from '@/canvas/model/mentions/parseMentions';
import { openDocument } from '@/canvas/model/openDocument';
import { placesOf } from '@/canvas/model/places';
import { isEqual } from '@/canvas/model/plainValues';
import type { CanvasNodeData } from '@/canvas/model/records';
import type { CollectedReferences } from '@/generation/launch/references/records';
import { readSources } from '@/generation/plan/nodeSources';
import { distinctIds } from '@/generation/prompt/templateIds';
import { readWorkbenchExtras } from '@/generation/prompt/workbenchPrompt';

/** Whether the references differ from those of the node's run, or have another order. */
function hasOtherReferences(data: CanvasNodeData, refs: CollectedReferences): boolean {
  const used = placesOf({ ...data, places: undefined });
  const now = {
    image: distinctIds(refs.references.map(({ nodeId }) => nodeId)),
    video: refs.refVideoNodeIds,
    audio: refs.refAudioNodeIds,
  };
  return (['image', 'video', 'audio'] as const).some(kind => !isEqual(used[kind] ?? [], now[kind]));
}

/** Whether the connected texts differ from those of the node's run: refused words may have been corrected. */
function hasOtherTexts(
  nodeId: string,
  { prompt = '', promptSourceNodeIds = [] }: CanvasNodeData,
  { textRefs }: CollectedReferences,
): boolean {
  // The node's own text may have been among them.
  const used = promptSourceNodeIds.filter(id => id !== nodeId);
  return textRefs.length !== used.length || textRefs.some(({ text }) => !prompt.includes(text));
}

/** Whether the card's settings differ from those of the node's last run. */
export function isChangedSinceRun(nodeId: string, data: CanvasNodeData): boolean {
  const { draftPrompt, originalPrompt = '', workbenchModel, apiModel, workbenchParams, pickedTask } = data;
  const ofRun = Object.fromEntries(Object.entries(data).filter(([field]) => !field.startsWith('workbench')));
  const { refs } = readSources(nodeId, data, openDocument);
  const [chosen, used] = [readWorkbenchExtras(data), readWorkbenchExtras(ofRun)];
  // A quick function replaces the view.
  if (chosen.quickFunctionId) chosen.viewMode = used.viewMode;
  return (
    (draftPrompt !== undefined && readablePromptText(draftPrompt) !== readablePromptText(originalPrompt)) ||
    (workbenchModel !== undefined && workbenchModel !== apiModel) ||
    Number(workbenchParams?.at) > (data.loadingStartedAt ?? 0) ||
    (pickedTask !== undefined && pickedTask.taskType !== data.taskType) ||
    !isEqual(chosen, used) ||
    hasOtherReferences(data, refs) ||
    hasOtherTexts(nodeId, data, refs)
  );
}
