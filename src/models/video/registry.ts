import { taskScopeOf } from '../contract/taskIds';
import type { VideoAdapter } from '../contract/videoAdapter';
import { grokVideo } from './grok';
import { kling } from './kling';
import { minimaxH3 } from './minimaxH3';
import { minimaxH3LowPrice } from './minimaxH3LowPrice';
import { parloSeedance } from './seedance/parloSeedance';
import { sdSeedance } from './seedance/sdSeedance';
import { seedanceSpecial } from './seedance/seedanceSpecial';
import { sora } from './sora';
import { veoForm } from './veoForm';
import { veoUnified } from './veoUnified';

/**
 * Every family of video models, one line each. When two claim the same model or scope, the later one has it. The scope
 * "veo" stays free: projects hold old task ids under it that no family here can poll.
 */
export const videoAdapters: readonly VideoAdapter[] = [
  grokVideo,
  veoUnified,
  veoForm,
  sora,
  parloSeedance,
  seedanceSpecial,
  sdSeedance,
  kling,
  minimaxH3,
  minimaxH3LowPrice,
];

const mapBy = (keysOf: (adapter: VideoAdapter) => readonly string[]) =>
  new Map(videoAdapters.flatMap(adapter => keysOf(adapter).map(key => [key, adapter] as const)));

const byModel = mapBy(({ modelIds }) => modelIds);
const byScope = mapBy(({ taskScopes }) => taskScopes);

/** The adapter that serves an internal model id. */
export const getVideoAdapter = (modelId: string): VideoAdapter | undefined => byModel.get(modelId);

/** The adapter that made a task, also after a restart. */
export const getAdapterForTask = (taskId: string): VideoAdapter | undefined =>
  byScope.get(taskScopeOf(taskId));
