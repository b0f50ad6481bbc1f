import { registerNodeWork } from '@/projects/nodeWork';
import type { WorkbenchEntry } from '../frame/records';
import './events';
import { startLayerSplits } from './split/start';
import { startComposites } from './stack/composites';
import { layerWork } from './work/layerWork';

function startCanvas(): () => void {
  const stops = [startComposites(), startLayerSplits()];
  return () => {
    for (const stop of stops) stop();
  };
}

export const layersEntry: WorkbenchEntry = {
  // What was paid reaches its layers wherever the studio is.
  startPage: () => void registerNodeWork(layerWork),
  startCanvas,
};
