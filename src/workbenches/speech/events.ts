import type { TtsHistoryConfig, TtsPageId } from './records';

/** Shared by sender and page: both read and write the answer in it. */
export interface ApplyHistoryRequest {
  audioUrl?: string;
  config?: TtsHistoryConfig;
  /** The script and the voice that the speech was made with. */
  text?: string;
  voiceName?: string;
  /** Makes it again at once. */
  autoGenerate: boolean;
  /** Whether a page has taken the request. */
  handled: boolean;
  /** Whether that page can't do it now, and has said why. */
  refused?: boolean;
}

declare module '@/common/windowEvents' {
  interface WindowEvents {
    /** An entry of the speech history was added, changed or removed. Heard outside the studio. */
    'tts-history-changed': undefined;
    /** The page on screen is to show a speech of the history, or make it again. */
    'tts-apply-history': ApplyHistoryRequest;
    /** Names the next change of that page for its undo. Sent from outside the studio. */
    'tts-undo-step': { page: TtsPageId; label: string };
    /** Shows a script over that of the page on screen, which stays as it is; nothing ends that. */
    'tts-preview-script': { text: string | null };
    /** The page on screen is to speak with that voice. Whoever can sets `handled`. */
    'tts-apply-voice': { voiceId: string; handled: boolean };
    /** Asks where in the asset library the sound is to go. */
    'tts-save-to-library': { audioUrl: string; name?: string };
    /** Offers a speech of the history on the plaza. */
    'tts-plaza-publish': { kind: 'sale' | 'share'; entryId?: string; audioUrl?: string };
  }
}
