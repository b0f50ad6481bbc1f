import { hostedOverlay } from '../frame/hostedOverlay';
import type { WorkbenchEntry } from '../frame/records';
import './events';

export const speechEntry: WorkbenchEntry = {
  overlays: [
    hostedOverlay({
      opensOn: 'orvex_open_speech_editor',
      request: () => null,
      load: async () => (await import('./shell/SpeechEditor')).TTSEditor,
      closesWith: 'project',
      holdsCanvas: true,
    }),
  ],
};
