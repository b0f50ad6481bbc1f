import type { StoreApi } from 'zustand';
import { boundPattern } from '@/canvas/model/mentions/parseMentions';
import { citedVoices } from '../script/plainScript';
import type { ScriptHandle } from '../script/useScriptEditing';
import type { SpeechDocument } from '../stores/speechDocument';

/** A page on which one voice speaks, which the script cites. */
interface VoiceDoc {
  text: string;
  /** Empty: none. */
  voice: string;
}
type VoiceDocument = Pick<SpeechDocument<VoiceDoc>, 'read' | 'change' | 'step'>;

/** A document that a component can follow. */
export type ShownVoiceDocument = VoiceDocument & {
  store: Pick<StoreApi<VoiceDoc>, 'getState' | 'getInitialState' | 'subscribe'>;
};

/** The script without the chips of all voices but one, or of all. */
const withoutOthers = (text: string, voiceId = '') =>
  text.replace(boundPattern, (chip, _name: string, id: string) => (id === voiceId ? chip : ''));

/** The voice speaks from now on, and its chip stands in the place of the last one's. */
export function chooseVoice(
  document: VoiceDocument,
  script: ScriptHandle | null,
  voice: { id: string; name: string },
): void {
  document.step('换音色', () => {
    // First the new one: it takes the place of the at sign that has asked for it.
    const isCited = citedVoices(document.read().text).includes(voice.id);
    if (!isCited || script?.isCalling()) script?.insertVoice(voice);
    document.change({ voice: voice.id, text: withoutOthers(document.read().text, voice.id) });
  });
}

export function clearVoice(document: VoiceDocument): void {
  document.step('移除音色', () => document.change({ voice: '', text: withoutOthers(document.read().text) }));
}
