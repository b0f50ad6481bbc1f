import type { ResultWith } from '../results';

interface SpeechRequest {
  model: string;
  apiKey: string;
  voice: string;
  text: string;
}

export interface RealtimeSpeechRequest extends SpeechRequest {
  languageType?: string;
}

export interface CosyVoiceRequest extends SpeechRequest {
  format?: string;
  sampleRate?: number;
  volume?: number;
  rate?: number;
  pitch?: number;
  enableSsml?: boolean;
  languageHints?: string[];
  enableTimestamp?: boolean;
  instruction?: string;
}

/** Times are in ms from the start. */
export interface WordTime {
  word: string;
  begin_time: number;
  end_time: number;
}

interface Speech {
  /** A data address of the whole sound. */
  audioUrl: string;
  sessionId?: string;
  taskId?: string;
  /** Only where they were asked for. */
  words?: WordTime[];
}

export type SpeechAnswer = ResultWith<Speech> & {
  /** On a failure: the service had the text, and may have charged for it. */
  outcomeUnknown?: true;
};

declare module './api' {
  interface HostApi {
    ttsWebSocketSynthesize(request: RealtimeSpeechRequest): Promise<SpeechAnswer>;
    cosyvoiceWebSocketSynthesize(request: CosyVoiceRequest): Promise<SpeechAnswer>;
  }
}
