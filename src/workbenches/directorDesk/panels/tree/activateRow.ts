import { selectionOf } from '../../scene/selection';
import { director, useDirectorStore } from '../../store/director';
import type { ObjectTreeRow } from './treeRows';

const selected = () => selectionOf(useDirectorStore.getState());

/** Adds the objects to the selection; takes them out if all are selected already. */
function toggleAll(ids: readonly string[]) {
  const missing = ids.filter(id => !selected().includes(id));
  for (const id of missing.length > 0 ? missing : ids) director.toggleObjectSelection(id);
}

/** Selects the objects of a clicked row. */
export function activateRow({ objectIds, crowdId }: ObjectTreeRow, { shift = false } = {}): void {
  const [first] = objectIds;
  if (shift) toggleAll(objectIds);
  else if (crowdId) director.selectCrowd(crowdId);
  // Selecting a camera's body also makes that camera the active one, and closes the scene's settings.
  else if (first) director.selectObject(first);
}
