import type { WorkbenchEntry } from '../frame/records';
import './events';
import { startComposites } from './stack/composites';

export const layersEntry: WorkbenchEntry = {
  startCanvas: startComposites,
};
