import { registerNodeWork } from '@/projects/nodeWork';
import type { WorkbenchEntry } from '../frame/records';
import './events';
import { startLayerSplits } from './split/start';
import { startComposites } from './stack/composites';
import { layerOverlays, startLayersView } from './view/start';
import { fetchWhenOnline, layerWork } from './work/layerWork';

function startCanvas(): () => void {
  const stops = [startComposites(), startLayerSplits(), startLayersView(), fetchWhenOnline()];
  return () => {
    for (const stop of stops) stop();
  };
}

export const layersEntry: WorkbenchEntry = {
  overlays: layerOverlays,
  // What was paid reaches its layers wherever the studio is.
  startPage: () => void registerNodeWork(layerWork),
  startCanvas,
};
