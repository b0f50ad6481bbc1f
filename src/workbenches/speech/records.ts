/** A page of the speech editor. */
export type TtsPageId = 'library' | 'speech' | 'audio-gen' | 'voice-clone' | 'voice-design';

/** One speech that was made. */
export interface TtsHistoryEntry {
  id: string;
  /** The text as it was sent. `scriptBodyOf` answers the user's own. */
  text: string;
  /** The voice's id; with seed-audio its name. */
  voiceName: string;
  provider: string;
  /** The model, or the mode that stands for one. */
  seg: string;
  /** A stored file; the maker's own link, which lapses, where storing failed. */
  audioUrl: string;
  createdAt: number;
  /** The account that ordered the speech. Earlier versions didn't store it. */
  accountId?: string;
  page: TtsPageId;
  config?: TtsHistoryConfig;
  /** The readable copy below the storage root. Named here, the media clean-up leaves it alone. */
  localCopy?: string;
  mktSubmission?: unknown;
}

/** How the speech was ordered, as far as the page tells. Each engine adds fields of its own. */
export interface TtsHistoryConfig {
  subMode?: string;
  /** The script without the note that a mode has put before it. */
  bodyText?: string;
  speechMode?: string;
  instruction?: string;
  context?: string;
  dialogTurns?: readonly { text: string }[];
  [field: string]: unknown;
}

/** A sound that a speech is to take after. */
export interface AudioReference {
  audioUrl: string;
  name: string;
}
