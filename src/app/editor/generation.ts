import { startGeneration } from '@/generation/start';
import { startClosedMediaSync } from './cloud/closedMediaSync';

// For as long as the page lives: a video that is paid for is still awaited when its editor has been left.
startGeneration();
startClosedMediaSync();
