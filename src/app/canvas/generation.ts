import { startGeneration } from '@/generation/start';

// For as long as the page lives: a video that is paid for is still awaited when its editor has been left.
startGeneration();
