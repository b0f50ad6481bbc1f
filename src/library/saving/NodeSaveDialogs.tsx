/*
 * Turns the pending save of a node into the right dialog, for text or for media, and wires it to
 * the handlers that do the saving. The presence of `initialPrompt` decides between the two.
 */
import { recipeFolderStore } from '@/storage/library/folders/folderRegistry';
import type { RecipeOption } from './records';
import { SaveAssetModal } from './SaveAssetModal';
import { SaveTextAssetModal } from './SaveTextAssetModal';
import {
  closeSaveDialogs,
  handleConfirmSaveRecipe,
  handleConfirmSaveTextAsset,
  handleConfirmSaveToLibrary,
  useNodeSave,
} from './saveNode';

/** The dialog of the node that is being saved. */
export function NodeSaveDialogs() {
  const { save } = useNodeSave();
  if (!save) return null;
  const { nodeId, recipeDefault, ...shown } = save;
  // Without a `recipeDefault` this stays undefined, and the dialog offers no choice between
  // material and recipe.
  const recipe: RecipeOption | undefined = recipeDefault && {
    defaultMode: recipeDefault,
    folderStore: recipeFolderStore,
    // A text stands for itself; a medium needs what it was made from.
    onConfirm: request => handleConfirmSaveRecipe({ ...request, rootOnly: 'initialPrompt' in shown }),
  };
  const common = { isOpen: true, recipe, onClose: closeSaveDialogs };
  // The node's id as key gives the next node a fresh dialog, so a typed name does not carry over.
  // For media, the earlier choice is handed on through `last`.
  return 'initialPrompt' in shown ? (
    <SaveTextAssetModal key={nodeId} {...common} {...shown} onConfirm={handleConfirmSaveTextAsset} />
  ) : (
    <SaveAssetModal
      key={nodeId}
      {...common}
      {...shown}
      last={shown.choices[shown.mediaType]}
      following={shown.others.length}
      onConfirm={handleConfirmSaveToLibrary}
    />
  );
}
