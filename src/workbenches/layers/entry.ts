import { orderBook } from '@/orders/services';
import { registerNodeWork } from '@/projects/nodeWork';
import type { WorkbenchEntry } from '../frame/records';
import './events';
import { startLayerSplits } from './split/start';
import { startComposites } from './stack/composites';
import { layerOverlays, startLayersView } from './view/start';
import { layerWork } from './work/layerWork';

function startCanvas(): () => void {
  const stops = [startComposites(), startLayerSplits(), startLayersView()];
  return () => {
    for (const stop of stops) stop();
  };
}

export const layersEntry: WorkbenchEntry = {
  overlays: layerOverlays,
  // What was paid reaches its layers wherever the studio is.
  startPage() {
    registerNodeWork(layerWork);
    orderBook.registerKinds({
      'layers.answer': async () => (await import('./work/orders')).layerAnswer,
      'layers.picture': async () => (await import('./work/orders')).layerPicture,
      'layers.painting': async () => (await import('./work/orders')).layerPainting,
    });
  },
  startCanvas,
};
