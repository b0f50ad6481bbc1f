import { dubbingNameFromText } from '@/library/saving/saveToLibrary';
import type { TtsHistoryEntry } from '../records';
import { scriptBodyOf } from '../script/plainScript';
import { ttsHistoryStore } from '../stores/ttsHistory';

/** The name that a speech has wherever it goes: its first words. */
export const speechTitle = (entry: TtsHistoryEntry): string =>
  dubbingNameFromText(scriptBodyOf(entry), entry.createdAt);

/** The title of the sound that a page shows. */
export function titleOfSound(audioUrl: string): string {
  const entry = ttsHistoryStore.findByAudio(audioUrl);
  return entry ? speechTitle(entry) : dubbingNameFromText('', Date.now());
}
