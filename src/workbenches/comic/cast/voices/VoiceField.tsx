import { CatalogVoiceSelect } from '@/console/model/voices/CatalogVoiceSelect';
import { useVoiceCatalog } from '@/console/model/voices/useVoicePreview';
import { useComic, useComicWorkbench } from '../../editor/comicState';
import { changeVoiceover } from '../../editor/projectEdits';
import { currentComic } from '../../project/patch';
import type { ComicVoiceoverSettings } from '../../records';
import { isComicVoice } from './voiceModels';

/** The voices by speaker. A map, since a character may be called "constructor". */
const voicesOf = ({ characterVoices = {} }: ComicVoiceoverSettings = {}) =>
  new Map(Object.entries(characterVoices));

function setVoice(nodeId: string, speaker: string, voiceId: string) {
  const voices = voicesOf(currentComic(nodeId).settings.voiceover);
  if (voiceId) voices.set(speaker, voiceId);
  else voices.delete(speaker);
  changeVoiceover(nodeId, { characterVoices: Object.fromEntries(voices) });
}

/** The voice of a character; without a name, the narrator's. */
export function VoiceField({ speaker }: { speaker?: string }) {
  const { nodeId } = useComicWorkbench();
  const voiceId = useComic(({ settings: { voiceover } }) =>
    speaker === undefined ? voiceover?.narrationVoiceId : voicesOf(voiceover).get(speaker),
  );
  // A voice that is no longer on offer isn't used, so the field shows the default instead.
  useVoiceCatalog();
  const isHeard = voiceId !== undefined && isComicVoice(voiceId);
  return (
    <CatalogVoiceSelect
      ariaLabel={`${speaker ?? '旁白'}的音色`}
      value={isHeard ? voiceId : ''}
      emptyOption="默认音色"
      onChange={chosen =>
        speaker === undefined
          ? void changeVoiceover(nodeId, { narrationVoiceId: chosen || undefined })
          : setVoice(nodeId, speaker, chosen)
      }
    />
  );
}
