/** The records of the music library. They belong to the user, not to a project. */

export type CreateEngine = 'minimax-2.6' | 'mureka-v9' | 'suno-v5';
export type RemixEngine = 'mureka-v9' | 'minimax-cover';
export type SongEngine = CreateEngine | RemixEngine;

export type RemixMode = 'melody' | 'style' | 'tempo' | 'free';
/** "orig" follows the reference, "auto" leaves it to a text model, the others name a range of beats per minute. */
export type TempoChoice = 'orig' | 'auto' | '60-80' | '80-110' | '110-140' | '140-180';

export type AudioFormat = 'mp3' | 'aac' | 'm4a' | 'wav' | 'flac' | 'ogg';

/** A song's sound, a track, a MIDI file or an archive. */
export interface MusicAudioRef {
  /** An asset address, or the maker's link while there is no copy on this machine. */
  assetUrl: string;
  localFilePath?: string;
  remoteUrl?: string;
  /** As its first bytes tell; the file's name may say otherwise. */
  format?: AudioFormat;
}

/** A cover is drawn anew wherever it shows, from these three. */
export interface MusicCover {
  motif: string;
  seed: number;
  palette: number;
}

export type UploadStepName = 'upload-reference' | 'upload-vocal' | 'upload-instrumental';
export type PreparationStepName = UploadStepName | 'cover-preprocess';
export type MusicStepName =
  PreparationStepName | 'write-lyrics' | 'name-title' | 'generate' | 'stretch' | 'stems';

export interface MusicJobStep {
  name: MusicStepName;
  /** The gateway's task: paid for. Whoever finds one asks for it, and never orders again. */
  taskId?: string;
  /** Who has paid for it. */
  accountId?: string;
  submittedAt?: number;
  succeeded?: boolean;
  /** An upload's file id, a cover's feature id, or the address of the song. */
  result?: string;
  /** When somebody began to wait for the task anew. */
  resumedAt?: number;
}

export interface MusicJob {
  steps: readonly MusicJobStep[];
  /** The step that runs next. */
  current: number;
  startedAt: number;
  textModelId?: string | null;
}

/** A reference from outside the library, as much of it as a later attempt needs. */
export interface SourceSnapshot {
  title: string;
  lyrics: string;
  instrumental: boolean;
  audio: MusicAudioRef;
  bpm?: number | null;
  durationSec?: number;
}

export interface RemixOptions {
  mode: RemixMode;
  keepLyrics: boolean;
  keepVoice: boolean;
  tempo: TempoChoice;
}

export interface MusicRemix extends RemixOptions {
  sourceId: string;
  sourceTitle: string;
  /** The tempo that the song was brought to. */
  targetBpm?: number;
  sourceSnapshot?: SourceSnapshot;
}

export interface StemTrack {
  name: string;
  audio: MusicAudioRef;
}

export interface MusicStems {
  /** The number of tracks. */
  mode: string;
  status: 'generating' | 'done' | 'failed';
  tracks: readonly StemTrack[];
  midi?: MusicAudioRef;
  archive?: MusicAudioRef;
  /** While a song is split again: what `tracks` came from. */
  prevMode?: string;
  job?: MusicJob;
  failReason?: string;
}

export interface VoiceRef {
  name?: string;
  audio: MusicAudioRef;
}

export interface MusicWork {
  id: string;
  status: 'generating' | 'done' | 'failed';
  createdAt: number;
  cover: MusicCover;
  /** The step that is being done for the song, in words. */
  phase?: string;
  /** Gone once the song is done; a failed song keeps it, so that a retry finds what was paid for. */
  job?: MusicJob;
  kind: 'create' | 'remix';
  title: string;
  instrumental: boolean;
  engine: SongEngine;
  prompt: string;
  style: string;
  lyrics: string;
  voiceRef?: VoiceRef;
  remix?: MusicRemix;
  audio?: MusicAudioRef;
  durationSec?: number;
  /** Undefined until it is measured. Null when the song has no beat that one could count. */
  bpm?: number | null;
  /** Whether a tempo was asked for and couldn't be given. */
  tempoFailed?: boolean;
  failReason?: string;
  failRaw?: string;
  stems?: MusicStems;
}

export type PlayableSong = MusicWork & { audio: MusicAudioRef };

export const isPlayable = (song: MusicWork | undefined): song is PlayableSong =>
  song?.status === 'done' && Boolean(song.audio);

/** Whether only the maker holds the sound: its link may run out. */
export const isRemoteOnly = (audio: MusicAudioRef): boolean => !audio.assetUrl.startsWith('asset://');

export interface CreateSongInput {
  model: CreateEngine;
  prompt: string;
  style: string;
  title: string;
  lyrics: string;
  instrumental: boolean;
  voiceRef?: VoiceRef | null;
  /** Writes what the user left open; null when there is none. */
  textModelId: string | null;
}

export interface RemixSongInput extends RemixOptions {
  source: MusicWork;
  prompt: string;
  style: string;
  title: string;
  lyrics: string;
  textModelId: string | null;
}

/** A song as it is wished for, whoever writes what is left open. */
export type SongWish = Omit<CreateSongInput, 'textModelId'> | Omit<RemixSongInput, 'textModelId'>;
