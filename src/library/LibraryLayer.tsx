import { NodeSaveDialogs } from './saving/NodeSaveDialogs';
import { AssetLibraryModal } from './window/AssetLibraryModal';

/** All that the library shows above the canvas. */
export function LibraryLayer() {
  return (
    <>
      <AssetLibraryModal />
      <NodeSaveDialogs />
    </>
  );
}
