import { orderBook } from '@/orders/services';
import { hostedOverlay } from '../frame/hostedOverlay';
import type { WorkbenchEntry } from '../frame/records';
import { loadContent, TTSEditor } from './shell/SpeechEditor';
import './events';

export const speechEntry: WorkbenchEntry = {
  // What was made reaches the history and the voices wherever the studio is.
  startPage() {
    orderBook.registerKinds({
      'speech.sound': async () => (await import('./engines/keepSpeech')).speechOrder,
      'voices.trial': async () => (await import('./voices/voiceOrders')).voiceTrial,
      'voices.seedDesign': async () => (await import('./voices/design/designVoice')).seedVoiceOrder,
    });
  },
  overlays: [
    hostedOverlay({
      opensOn: 'orvex_open_speech_editor',
      request: () => null,
      async load() {
        // The frame needn't wait for it, and shows it when it fails.
        loadContent().catch(() => {});
        return TTSEditor;
      },
      closesWith: 'project',
      holdsCanvas: true,
    }),
  ],
};
