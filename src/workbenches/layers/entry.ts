import { together } from '@/common/together';
import { orderBook } from '@/orders/services';
import { registerNodeWork } from '@/projects/nodeWork';
import type { WorkbenchEntry } from '../frame/records';
import './events';
import { startLayerSplits } from './split/start';
import { startComposites } from './stack/composites';
import { layerOverlays, startLayersView } from './view/start';
import { layerWork } from './work/layerWork';

function startCanvas(): () => void {
  return together(startComposites(), startLayerSplits(), startLayersView());
}

export const layersEntry: WorkbenchEntry = {
  overlays: layerOverlays,
  // Results that were paid for reach their layers whichever screen is open.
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
