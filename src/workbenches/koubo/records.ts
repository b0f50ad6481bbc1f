import type { StoredTask } from '@/models/tasks/storedTask';

/** The stages, in the order in which they are made, listed and resumed. */
export const kouboStageNames = ['script', 'voice', 'avatar', 'subtitle', 'final', 'cover'] as const;
export type KouboStageName = (typeof kouboStageNames)[number];

export type KouboStageStatus = 'idle' | 'running' | 'done' | 'error' | 'stale';

/** How the presenter is made to speak: from one portrait, or with a film of him. */
export type KouboRoute = 'infinitetalk' | 'lipsync';

/** A line of the subtitles; times in seconds. */
export interface KouboCaption {
  start: number;
  end: number;
  text: string;
}

/** A picture or film in the picture. */
export interface KouboOverlay {
  id: string;
  kind: 'image' | 'video';
  image?: string;
  videoUrl?: string;
  /** Seconds of the finished film. */
  start: number;
  end: number;
  /** Pixels, or a percentage of the frame. The height may be "auto". */
  x: string;
  y: string;
  width: string;
  height: string;
  opacity: number;
}

export interface KouboMaterials {
  overlays: KouboOverlay[];
  uploadedAudio?: string;
  /** The presenter's film, and its measured length in seconds. */
  sourceVideo?: string;
  sourceVideoSec?: number;
  portraitImage?: string;
}

export interface KouboVoiceParams {
  origin: 'tts' | 'upload';
  voiceId: string;
  speed: number;
  volume: number;
  emotion?: string;
}

export interface KouboFace {
  faceId: string;
  faceImageUrl: string;
}

/** One face of a film that was looked at, as the lip-sync knows it. */
export interface LipSyncSession extends KouboFace {
  sessionId: string;
}

/** The faces that were found in a presenter's film. */
export interface KouboFaces {
  sessionId: string;
  faces: KouboFace[];
  /** The film that they belong to. */
  identifiedFor: string;
  identifiedAt: number;
  /** The one that is to speak. */
  faceId?: string;
}

export interface KouboFinalParams {
  subtitleStyleId: string;
  /** "#" and six hexadecimal digits. */
  subtitleColor?: string;
  outputWidth: number;
  outputHeight: number;
  /** Seconds that are cut off. */
  trimStart: number;
  trimEnd: number;
}

export interface KouboParams {
  voice: KouboVoiceParams;
  script?: { modelId?: string };
  avatar?: { route?: KouboRoute; lipsync?: KouboFaces };
  cover: { styleId: string; modelId?: string };
  final: KouboFinalParams;
}

/** What each stage is made from. Media stand under names by which packages and the cloud find them. */
export interface KouboInputs {
  script: null;
  voice: Partial<KouboVoiceParams> & { text?: string | null; uploadedAudio?: string };
  avatar: {
    audioUrl: string | null;
    portraitImage?: string | null;
    sourceVideo?: string | null;
    faceId?: string;
  };
  subtitle: { audioUrl: string | null; scriptText: string | null };
  final: {
    videoUrl: string | null;
    srt: string | null;
    overlays: KouboOverlay[];
    params: KouboFinalParams;
  };
  cover: { title: string | null; styleId: string; modelId?: string };
}

/** The output of each stage. `madeFrom` is missing in what earlier versions have made. */
export interface KouboOutputs {
  script: {
    text: string;
    title: string;
    source: 'manual' | 'link';
    /** The title was derived from the text. */
    titleAuto?: boolean;
    /** A text model has written it, and nobody has changed it since. */
    isRewritten?: true;
    /** The share link that the text came from. */
    sourceUrl?: string;
    madeFrom?: KouboInputs['script'];
  };
  /** A length of 0 couldn't be measured. */
  voice: {
    audioUrl: string;
    origin: KouboVoiceParams['origin'];
    durationSec: number;
    madeFrom?: KouboInputs['voice'];
  };
  avatar: {
    videoUrl: string;
    kind: KouboRoute;
    faceId?: string;
    videoSec?: number;
    madeFrom?: KouboInputs['avatar'];
    /** The digital human in the film, and the faces among which the speaking one was chosen. */
    avatarRef?: KouboState['avatarRef'];
    faces?: KouboFaces;
    /** The words and the voice in the film. Films of earlier versions don't tell. */
    spoken?: KouboSpoken;
  };
  subtitle: {
    srt: string;
    segments: KouboCaption[];
    /** The lines as they were recognised. */
    rawSegments: KouboCaption[];
    /** The voice that was recognised. */
    asrAudioUrl: string;
    /** The user has changed lines or their times. */
    isCorrected?: true;
    /** The script isn't what was said: the lines are as they were heard. */
    isOtherText?: true;
    sourceDurationSec?: number;
    madeFrom?: KouboInputs['subtitle'];
  };
  final: { videoUrl: string; madeFrom?: KouboInputs['final'] };
  cover: { image: string; madeFrom?: KouboInputs['cover'] };
}

/** A voice with what it was made from, and what was heard in it. */
export interface KouboSpoken {
  script?: KouboOutputs['script'];
  voiceParams: KouboVoiceParams;
  voice: KouboOutputs['voice'];
  subtitle?: KouboOutputs['subtitle'];
  /** Of a voice without `madeFrom`: the script or the parameters were changed after it was spoken. */
  isOutdated?: true;
}

interface Ordered {
  /** The task before the present one, which may have failed: for reports. */
  lastTaskId?: string;
}

/** A piece of a long voice that is lip-synced by itself. */
export interface KouboSegment extends Partial<StoredTask>, Ordered {
  index: number;
  start: number;
  end: number;
  durationSec: number;
  status: 'pending' | 'running' | 'done' | 'error';
  videoUrl?: string;
  error?: string;
  /** The face that speaks the piece. Finding one costs, so the next pieces take it too. */
  session?: LipSyncSession;
}

/** The pieces of one voice, spoken by one film. Finished pieces are never ordered again. */
export interface KouboSegmentLedger {
  audioUrl: string;
  totalSec: number;
  sourceVideo: string;
  segments: KouboSegment[];
  /** The stage's `startedAt`, while the stage works on this voice. */
  startedAt?: number;
}

/** The task that a run waits for is named here before anybody waits, until it has failed or its product is stored. */
export interface KouboStage<Name extends KouboStageName = KouboStageName>
  extends Partial<Omit<StoredTask, 'startedAt'>>,
    Ordered {
  status: KouboStageStatus;
  /** Of the inputs of the last run, by which its order is known; empty before the first run. */
  fingerprint: string;
  /** Those inputs while it runs. */
  inputs?: KouboInputs[Name];
  updatedAt: number;
  startedAt?: number;
  error?: string;
  /** Stays through later runs until one succeeds. */
  output?: KouboOutputs[Name];
  segments?: KouboSegmentLedger;
}

export type KouboStages = { [Name in KouboStageName]: KouboStage<Name> };

/** An earlier product that can come back. */
export interface KouboVersion {
  id: string;
  createdAt: number;
}

export type KouboAvatarHistoryEntry = KouboVersion &
  KouboOutputs['avatar'] & {
    /** The avatar stage's at that time. */
    fingerprint: string;
  };

export interface KouboVoiceHistoryEntry extends KouboVersion {
  spoken: KouboSpoken;
}

export type KouboCoverHistoryEntry = KouboVersion & KouboOutputs['cover'];

/** Everything about one talking-head film, from its script to the finished file. */
export interface KouboState {
  /** Counts the changes. */
  rev: number;
  /** The name that the user has typed. */
  title: string;
  materials: KouboMaterials;
  params: KouboParams;
  presets: Record<string, unknown>;
  stages: KouboStages;
  lipsyncMode?: 'serial' | 'parallel';
  /** Each with what was shown last in front. */
  avatarHistory?: KouboAvatarHistoryEntry[];
  voiceHistory?: KouboVoiceHistoryEntry[];
  coverHistory?: KouboCoverHistoryEntry[];
  /** The digital human that was picked from the library. */
  avatarRef?: {
    avatarId: string;
    name: string;
    coverUrl: string;
    /** The voice that came with it. Earlier versions haven't noted it. */
    voiceId?: string;
    /** The user has gone back to material of his own. */
    isLeft?: true;
  };
}

/** The fields that cards and lists show without reading the record. */
export interface KouboSummary {
  kouboTitle: string;
  kouboStatus: KouboStageStatus;
  kouboDoneCount: number;
  kouboCoverImage?: string;
  kouboFinalVideo?: string;
  kouboRunningStage?: KouboStageName;
  kouboRunningSince?: number;
}
