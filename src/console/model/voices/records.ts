export type CosyVoiceProvider = 'cosyvoice-v3-plus' | 'cosyvoice-v3-flash';
export type LibraryProvider = 'seed-audio' | 'qwen' | CosyVoiceProvider;
export type VoiceProvider = LibraryProvider | 'minimax';
export type Gender = 'male' | 'female' | 'neutral';

/** A voice as the back end sends it. Only its id and its provider can be relied on. */
export interface CatalogVoice {
  voice_id: string;
  provider: string;
  name?: unknown;
  gender?: unknown;
  age?: unknown;
  trait?: unknown;
  /** Names joined by "、". */
  scene?: unknown;
  lang_label?: unknown;
  /** "中文、英语；方言 四川、东北" */
  lang_detail?: unknown;
  avatar_url?: unknown;
  preview_url?: unknown;
  heat?: unknown;
  published_at?: unknown;
  sort_order?: unknown;
  extra?: Record<string, unknown> | null;
}

export interface SeedAudioVoice {
  id: string;
  name: string;
  langLabel: string;
  langDetail: string;
  scene: string;
  trait: string;
  avatar: string;
  trialUrl: '';
  line: '2.0';
  gender: Gender;
  age: string;
  /** -1 when unknown. */
  heat: number;
  publishedAt?: string;
}

export interface MiniMaxVoice {
  id: string;
  name: string;
  langLabel: string;
  gender?: string;
  previewUrl?: string;
  /** The words of the voice's preview. */
  script?: string;
  age?: string;
  trait?: string;
  avatar?: string;
}

/** A voice of any provider, as a library lists it. */
export interface LibraryVoice
  extends Pick<SeedAudioVoice, 'id' | 'name' | 'trait' | 'gender' | 'age' | 'publishedAt'> {
  provider: LibraryProvider;
  avatar?: string;
  line?: string;
  scenes: string[];
  languages: string[];
  accents: string[];
  previewUrl?: string;
  heat?: number;
}
