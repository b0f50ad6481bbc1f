import { orderBook } from '@/orders/services';
import { hostedOverlay } from '../frame/hostedOverlay';
import type { WorkbenchEntry } from '../frame/records';
import { loadContent, TTSEditor } from './shell/SpeechEditor';
import './events';

export const speechEntry: WorkbenchEntry = {
  // Finished speeches and voices reach the history and the lists wherever the user is in the studio.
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
