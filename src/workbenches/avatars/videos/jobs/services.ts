import { useSyncExternalStore } from 'react';
import { sweepDeletedMedia } from '@/projects/collection/mediaGc';
import { handBackScript } from '../maker/useScriptDraft';
import { createVideoJobRunner } from './runner';
import { createVideoAssetStore, createVideoJobStore } from './stores';

/** These stores live as long as the page. */
export const videoJobs = createVideoJobStore();
export const videoAssets = createVideoAssetStore();
export const videoJobRunner = createVideoJobRunner({
  jobs: videoJobs,
  assets: videoAssets,
  runStage: async (...run) => (await import('../../../koubo/stages/pipeline')).runStage(...run),
  sweep: sweepDeletedMedia,
  onCollected: handBackScript,
});

export const useVideoJobs = () => useSyncExternalStore(videoJobs.subscribe, videoJobs.list);
export const useVideoAssets = () => useSyncExternalStore(videoAssets.subscribe, videoAssets.list);
