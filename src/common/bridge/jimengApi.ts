import type { HostResult } from '../results';

/** A video task for Jimeng's website, to be submitted with the user's own session there. */
export interface JimengAutomationRequest {
  sessionId: string;
  prompt: string;
  model: string;
  mode: string;
  ratio: string;
  /** "5s". */
  duration: string;
  referenceImages: string[];
}

declare module './api' {
  interface HostApi {
    /** No host of today offers this call. */
    jimengExecuteAutomation?(request: JimengAutomationRequest): Promise<HostResult>;
  }
}
