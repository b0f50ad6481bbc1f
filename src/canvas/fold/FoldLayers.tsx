import { deckViewStore } from './deckViewStore';
import { FoldGrid } from './grid/FoldGrid';
import { foldGridStore } from './grid/foldGridStore';
import { FoldStrip } from './strip/FoldStrip';
import { FoldLightbox, FoldTextPreview } from './strip/previews';
import { RecollapseBar } from './unfolding/RecollapseBar';
import { UnfoldPreviewOverlay } from './unfolding/UnfoldPreviewOverlay';
import { unfoldPreviewStore } from './unfolding/unfold';

/** The strips, grids and previews that decks open on and over the canvas. A child of the canvas view. */
export function FoldLayers() {
  const strip = deckViewStore(state => state.strip);
  const grid = foldGridStore(state => state.grid);
  const unfolding = unfoldPreviewStore(state => state.preview);
  return (
    <>
      {strip && <FoldStrip {...strip} />}
      {grid && <FoldGrid {...grid} />}
      {unfolding && <UnfoldPreviewOverlay {...unfolding} />}
      <RecollapseBar />
      <FoldLightbox />
      <FoldTextPreview />
    </>
  );
}
