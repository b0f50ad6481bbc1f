import type { DirectorDeskProject } from '../../records';

export type InspectorKind = 'scene' | 'character' | 'prop' | 'camera';

/** The panel for the selected thing. */
export function pickInspectorPanel({
  viewMode,
  directorInspectorMode,
  selectedCrowdId,
  selectedObjectId,
  project: { objects, assets },
}: DirectorDeskProject): InspectorKind {
  if (viewMode === 'director' && directorInspectorMode === 'scene') return 'scene';
  if (selectedCrowdId) return 'character';
  const selected = objects.find(({ id }) => id === selectedObjectId);
  if (selected?.kind === 'character') return 'character';
  const asset = selected?.assetRefId && assets.find(({ id }) => id === selected.assetRefId);
  if (selected?.kind === 'prop' || (asset && asset.sourceType === 'model')) return 'prop';
  return selected?.kind === 'camera' || viewMode === 'camera' ? 'camera' : 'scene';
}
