import { selectionOf } from '../../scene/selection';
import { director, useDirectorStore } from '../../store/director';
import type { ObjectTreeRow } from './treeRows';

const selected = () => selectionOf(useDirectorStore.getState());

/** Adds what is missing to the selection; takes all out when nothing is. */
function toggleAll(ids: readonly string[]) {
  const missing = ids.filter(id => !selected().includes(id));
  for (const id of missing.length > 0 ? missing : ids) director.toggleObjectSelection(id);
}

/** What a click on a row selects. */
export function activateRow({ objectIds, crowdId }: ObjectTreeRow, { shift = false } = {}): void {
  const [first] = objectIds;
  if (shift) toggleAll(objectIds);
  else if (crowdId) director.selectCrowd(crowdId);
  // A camera's body makes its camera the active one, and the inspector leaves the scene's settings for it.
  else if (first) director.selectObject(first);
}
