import { taskScopeOf } from '../contract/taskIds';
import type { VideoAdapter } from '../contract/videoAdapter';
import { grokVideo } from './grok';
import { kling } from './kling';
import { minimaxH3 } from './minimaxH3';
import { minimaxH3LowPrice } from './minimaxH3LowPrice';
import { doubaoSeedance } from './relays/doubao';
import { hailuo } from './relays/hailuo';
import { klingOfficial, klingOmni } from './relays/klingOfficial';
import { viduRelay } from './relays/viduRelay';
import { wanRelay } from './relays/wanRelay';
import { arkSeedance } from './seedance/arkSeedance';
import { parloSeedance } from './seedance/parloSeedance';
import { sdSeedance } from './seedance/sdSeedance';
import { seedanceSpecial } from './seedance/seedanceSpecial';
import { sora } from './sora';
import { omniFlash } from './tasks/omniFlash';
import { quillon } from './tasks/quillon';
import { varenta } from './tasks/varenta';
import { videoTools } from './tasks/videoTools';
import { vidu } from './tasks/vidu';
import { wan26, wan27, wan30, wanLipSync } from './tasks/wan';
import { zorvik } from './tasks/zorvik';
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
  doubaoSeedance,
  hailuo,
  klingOfficial,
  klingOmni,
  viduRelay,
  wanRelay,
  arkSeedance,
  omniFlash,
  quillon,
  varenta,
  videoTools,
  vidu,
  wan26,
  wan27,
  wan30,
  wanLipSync,
  zorvik,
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
