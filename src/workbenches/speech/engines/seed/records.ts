/** A voice, a sound or a picture that a speech is to take after. */
export interface ReferenceItem {
  /** Unique in its list. */
  id: string;
  kind: 'voice' | 'audio' | 'image';
  name: string;
  /** A sound or a picture: a stored file or a link. */
  url?: string;
  previewUrl?: string;
  /** The id of a voice. */
  speaker?: string;
  avatar?: string;
  /** The node that it came from. */
  nodeId?: string;
}

/** How the sound is to be. */
export interface SeedAudioSettings {
  format: string;
  sampleRate: number;
  /** -50 to 100; 0 changes nothing. */
  speechRate: number;
  loudnessRate: number;
  /** -12 to 12. */
  pitchRate: number;
  enableSubtitle: boolean;
}

export interface SeedGenerationInput extends SeedAudioSettings {
  page: 'speech' | 'audio-gen';
  /** The mode of the page. */
  mode: string;
  /** In the order in which the text names them. */
  refItems: readonly ReferenceItem[];
  /** As it is sent. */
  text: string;
  /** Joins the entry of the history. */
  historyExtra?: Readonly<Record<string, unknown>>;
}
