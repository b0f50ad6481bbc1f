import type { KouboFields } from '../../../koubo/model/state';
import type {
  KouboFinalParams,
  KouboMaterials,
  KouboOutputs,
  KouboParams,
  KouboSpoken,
  KouboStageName,
  KouboState,
} from '../../../koubo/records';

/** A film that is being made of a digital human. It goes when nothing in it runs, has failed or is on screen. */
export interface VideoJob {
  id: string;
  avatarId: string;
  /** As a node of the canvas would hold it. */
  data: KouboFields;
  createdAt: number;
  updatedAt: number;
  /** Whether the last composition was to have a cover. */
  wantCover?: boolean;
  /** The film of the last composition. */
  finalAssetId?: string;
  /** The state with which each running stage was begun: its product belongs to that, whatever was changed since. */
  begun?: Partial<Record<KouboStageName, KouboState>>;
}

/** A voice with all that it was made from. */
export interface VoiceSnapshot extends KouboSpoken {
  script: KouboOutputs['script'];
}

interface AssetBase {
  id: string;
  avatarId: string;
  createdAt: number;
  updatedAt: number;
}

export interface VoiceAsset extends AssetBase {
  kind: 'voice';
  fingerprint: string;
  snapshot: VoiceSnapshot;
}

export interface AvatarVideoAsset extends AssetBase {
  kind: 'avatarVideo';
  fingerprint: string;
  voice: VoiceSnapshot;
  materials: Pick<KouboMaterials, 'portraitImage' | 'sourceVideo' | 'sourceVideoSec'>;
  avatarParams?: KouboParams['avatar'];
  avatarRef?: KouboState['avatarRef'];
  output: KouboOutputs['avatar'];
}

export interface FinalVideoAsset extends AssetBase {
  kind: 'final';
  title: string;
  finalParams: KouboFinalParams;
  output: KouboOutputs['final'];
  cover?: KouboOutputs['cover'];
  /** The length of the voice, in seconds. */
  durationSec?: number;
  sourceAvatarVideoAssetId?: string;
}

/** A job's product. It outlives the job, and serves other jobs that need the same: nothing is paid for twice. */
export type VideoJobAsset = VoiceAsset | AvatarVideoAsset | FinalVideoAsset;
